// What a bitmap becomes in a TIFF page: which samples, in which compression.
#pragma once

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/quantizer/Quantizer.h"
#include "imaging/codecs/tiff/TiffTags.h"

#include <optional>

class TIOParams;

struct TTIFFWriterContext
{
    // Follows the options of the record as far as the bitmap allows, and brings the record in line with the result.
    TTIFFWriterContext(const TIEBitmap& bitmap, TIOParams& params);

    enum TKind : uint8_t { Bits, Indexes, Samples, Lab, JPEG };

    const TIEBitmap& Bitmap() const { return fConverted ? *fConverted : fBitmap; }
    bool IsFax() const { return Compression >= iecompCCITTRLE && Compression <= iecompCCITTG4; }
    int SamplesPerPixel() const { return Colors + HasAlpha; }
    size_t RowBytes() const { return (size_t(Bitmap().Width()) * size_t(SamplesPerPixel() * BitsPerSample) + 7) / 8; }

    TKind Kind = Samples;
    int Compression = iecompNone;
    int Photometric = iephBlackIsZero;
    int BitsPerSample = 8;
    int Colors = 1; // samples of a pixel, without alpha
    bool HasAlpha = false;
    int Predictor = 1;
    int T4Options = 0;
    std::array<TRGB, 256> Palette = {};

    // Row `y` as it is stored before compression; valid until the next call.
    const uint8_t* Row(int y);

private:
    void PlanJPEG(const TIOParams& params);
    void PlanBits();
    void PlanPalette();
    void PlanColors(const TIOParams& params);
    void PlanReduced(int bits);
    void PlanCompression(const TIOParams& params);
    void UpdateParams(TIOParams& params) const;

    const uint8_t* BitRow(int y);
    const uint8_t* IndexRow(int y);
    const uint8_t* SampleRow(int y);
    template <typename T> void AddAlpha(int y);
    void TakeDifferences();

    const TIEBitmap& fBitmap;
    std::optional<TIEBitmap> fConverted;
    std::unique_ptr<TIEQuantizer> fQuantizer;
    std::vector<uint8_t> fRow;
    std::vector<uint8_t> fIndexes;
    std::vector<uint8_t> fWithAlpha;
    std::vector<uint8_t> fAlphaRow;
};
