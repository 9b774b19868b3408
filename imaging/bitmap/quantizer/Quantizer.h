// Chooses a palette for an image and finds the entry for each of its colours.
#pragma once

#include "imaging/bitmap/Pixels.h"

#include <atomic>
#include <memory>
#include <span>
#include <vector>

class TIEBitmap;

// A set of palette entries that answers which one stands for a colour.
class TIEColorSearch
{
public:
    virtual ~TIEColorSearch() = default;
    virtual int Find(TRGB color) const = 0;
};

class TIEQuantizer
{
public:
    static constexpr int MostColors = 1024;

    // Fills the first nCol entries of colorMap. Paletted images keep their palette, gray ones get an even
    // ramp (unless alwaysSubSample is set), images with few colours exactly these, in order of appearance.
    TIEQuantizer(const TIEBitmap& source, std::span<TRGB> colorMap, int nCol, bool alwaysSubSample = false);
    ~TIEQuantizer();

    int FoundColors() const { return fFoundColors; } // the entries in use
    bool GrayScale() const { return fGrayScale; } // the palette is the gray ramp

    // From any thread. A colour that the image doesn't have gets the nearest entry.
    int GetRGBIndex(TRGB color) const;
    void GetRGBIndexes(const TRGB* colors, uint8_t* indexes, int count) const; // for palettes of at most 256

private:
    std::unique_ptr<TIEColorSearch> fSearch;
    bool fGrayScale = false;
    int fFoundColors = 0;
    // Colours found before, each with its index above its three bytes.
    const int fKnownBits; // of their table's size
    mutable std::vector<std::atomic<uint64_t>> fKnown;
};
