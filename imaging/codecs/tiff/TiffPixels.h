// Puts the samples of TIFF pages into bitmaps.
#pragma once

#include "imaging/codecs/tiff/TiffContext.h"

class TIEBitmap;

// The format that a page is decoded into; ieNull for one that can't be. Levels beyond 16 bits go to ie32f first.
TIEPixelFormat IETIFFPixelFormat(const TTIFFReaderContext& page, bool native);

class TTIFFPixelWriter
{
public:
    TTIFFPixelWriter(const TTIFFReaderContext& page, TIEBitmap& target, TIOParams& params);

    // Samples as they are stored, in this machine's byte order, for the pixels from (x, y) on.
    void WriteRow(const uint8_t* samples, int x, int y, int width);
    // Colours that a decoder has made already.
    void WriteBGR(const TRGB* colors, int x, int y, int width);

private:
    void WriteBits(const uint8_t* bits, int x, int y, int width);
    void WriteBytes(const uint8_t* samples, int x, int y, int width);
    void WriteWords(const uint16_t* samples, int x, int y, int width);
    void WriteFloats(const float* samples, int x, int y, int width);
    void WriteLevels(const uint8_t* levels, int x, int y, int width);
    template <typename T> void WriteAlpha(const T* samples, int x, int y, int width);
    template <typename T> const T* TakeColors(const T* samples, int width, std::vector<T>& to) const;
    const uint8_t* Unpack(const uint8_t* packed, int width);
    const uint16_t* UnpackWords(const uint8_t* packed, int width);
    const float* ToFloats(const uint8_t* samples, int width);
    void Convert(const void* colors, TIECMSColorSpace space, int x, int y, int width);

    const TTIFFReaderContext& fPage;
    TIEBitmap& fTarget;
    TIEBitmap* fAlpha;
    TIOParams& fParams;
    const int fSamples; // of a pixel
    const int fColors;
    const int fAlphaSample;
    std::array<uint8_t, 256> fLevels; // of the stored values
    std::vector<uint8_t> fUnpacked, fBytes;
    std::vector<uint16_t> fUnpackedWords, fWords;
    std::vector<float> fFloats, fFloatColors;
};
