// Which bytes of TIFF structured data are in use, and where there is room for new ones.
#pragma once

#include "imaging/io/tiff/Ranges.h"
#include "imaging/io/tiff/TiffPage.h"

#include <span>

// What the directories of a file refer to. Changed directories, and values that aren't the file's, have no place yet.
struct TTIFFUsage
{
    TTIFFUsage(const TTIFFSource& file, std::span<const TTIFFDirectory> pages);

    TRanges Tables; // the header and the directories
    TRanges Data; // values and images
    std::vector<uint64_t> LooseEnds; // links to directories that aren't there
    bool IsImageCut = false; // the file ends within an image or what describes it

private:
    void AddDirectory(const TTIFFDirectory& directory);
    void AddValue(const TTIFFTag& tag);
    void AddImage(const TTIFFDirectory& directory, const TTIFFImageData& parts);
    void AddMakerNote(const TTIFFTag& note);
    bool AddData(uint64_t position, uint64_t length); // false: not all of it is there

    const TTIFFSource& fFile;
};

// Bytes that no directory refers to may still be a maker's. So room is only what a change gives up, what earlier ones
// gave up, which is known by its filler, and what lies behind the end.
class TTIFFSpace
{
public:
    static constexpr char Filler = '\xF5';

    TTIFFSpace(const TTIFFSource& file, const TTIFFUsage& before, const TTIFFUsage& after, uint64_t largestSize);

    // At `oldPosition` when it fits there. 0: there is no room.
    uint64_t Take(uint64_t length, uint64_t oldPosition);

    const TRanges& GivenUp() const { return fGivenUp; }
    const TRanges& KeptEmpty() const { return fKeptEmpty; } // behind the old end, where a loose link leads
    uint64_t Size() const; // without the room at the end

private:
    uint64_t FirstRoom(uint64_t length) const;
    uint64_t LastPadding(uint64_t length);

    const TTIFFSource& fFile;
    const uint64_t fLargestSize;
    TRanges fUnknown, fGivenUp, fKeptEmpty, fRoom;
    uint64_t fEnd = 0; // of what was taken
};
