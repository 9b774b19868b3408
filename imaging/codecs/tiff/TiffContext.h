// One page of a TIFF file as its directory describes it, and how its pixels are cut into pieces.
#pragma once

#include "imaging/bitmap/Pixels.h"
#include "imaging/codecs/tiff/TiffTags.h"
#include "imaging/io/tiff/IfdReader.h"

#include <array>

class TIOParams;

struct TTIFFReaderContext
{
    explicit TTIFFReaderContext(const TIETIFFIFDReader& directory);

    // Whether the sizes and numbers of samples are possible. Everything below relies on it.
    bool IsValid() const;
    void SelectTile(int tile); // makes it the whole image

    TIETIFFIFDReader MainIFD;

    int ImageWidth = 0;
    int ImageHeight = 0;
    int SamplesPerPixel = 1;
    int BitsPerSample = 1; // -1 when they differ
    int SampleFormat = iesfUnsigned;
    int PhotometricInterpretation = iephRGB;
    int PlanarConfiguration = 1;
    int Compression = iecompNone;
    int Predictor = 1;
    int FillOrder = 1;
    int T4Options = 0;
    std::vector<int64_t> ExtraSamples;
    std::vector<TRGB> ColorMap;
    std::array<int, 2> YCbCrSubSampling = { 2, 2 };
    QByteArray JPEGTables;
    bool IsFromLookMolli = false; // 12 bits in each 16-bit sample

    bool IsGray() const { return PhotometricInterpretation <= iephBlackIsZero; }
    bool IsPlanar() const { return PlanarConfiguration == 2 && SamplesPerPixel > 1; }
    bool IsJPEG() const { return Compression == iecompJPEG || Compression == iecompOldJPEG; }
    // Colour values are stored for blocks of pixels together.
    bool IsSubSampled() const { return PhotometricInterpretation == iephYCbCr && !IsJPEG() && !IsPlanar(); }
    int ColorSamples() const; // those before the extra ones
    int AlphaSample() const; // -1: none
    bool IsAlphaAssociated() const // the colours are multiplied by it
    {
        const int index = AlphaSample() - ColorSamples();
        return index >= 0 && size_t(index) < ExtraSamples.size() && ExtraSamples[size_t(index)] == 1;
    }

    // ---- Strips and tiles, here both called strips
    bool IsTiled = false;
    int StripWidth = 0;
    int StripHeight = 0; // the last ones of a page may have fewer rows, unless they are tiles
    std::vector<int64_t> StripOffsets; // of planar pages those of the first plane, then the second ...
    std::vector<int64_t> StripByteCounts;

    int StripsAcross() const { return (ImageWidth + StripWidth - 1) / StripWidth; }
    int StripsDown() const { return (ImageHeight + StripHeight - 1) / StripHeight; }
    int StripsInPlane() const { return StripsAcross() * StripsDown(); }
    int RowsOfStrip(int strip) const;
    int Planes() const { return IsPlanar() ? SamplesPerPixel : 1; }
    size_t RowBytes() const; // of a strip, in one plane
    size_t StripBytes(int rows) const;

private:
    void ReadSamples();
    void ReadColorMap();
    void ReadStrips();
    bool IsInJPEGStream() const;
};
