#include "imaging/codecs/tiff/TiffPixels.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Vectorise.h"
#include "imaging/io/metadata/RowColors.h"
#include "imaging/io/params/IOParams.h"

#include <cmath>
#include <cstring>

namespace {

enum TSampleKind { NoSamples, Bits, Bytes, Words, Floats };

TSampleKind KindOf(const TTIFFReaderContext& page)
{
    const int bits = page.BitsPerSample;
    const bool isGray = page.IsGray();
    if (page.PhotometricInterpretation > iephICCLab)
        return NoSamples;
    if (page.SampleFormat == iesfFloat)
        return (isGray || page.PhotometricInterpretation == iephRGB) && (bits == 16 || bits == 32 || bits == 64)
            ? Floats
            : NoSamples;
    if (bits == 1 && isGray && page.SamplesPerPixel == 1)
        return Bits;
    if (bits <= 8)
        return Bytes;
    if (bits <= 16)
        return page.PhotometricInterpretation == iephPalette ? NoSamples : Words;
    return bits == 32 && (isGray || page.PhotometricInterpretation == iephRGB) ? Floats : NoSamples;
}

bool IsPackedColor(const TTIFFReaderContext& page) // 5 bits for each of red, green and blue
{
    return page.PhotometricInterpretation == iephRGB && page.SamplesPerPixel == 1;
}

IE_VECTORISED void Invert(const uint8_t* from, uint8_t* to, size_t count)
{
    for (size_t i = 0; i < count; ++i)
        to[i] = uint8_t(~from[i]);
}

IE_VECTORISED void HighBytes(const uint16_t* from, uint8_t* to, size_t count)
{
    for (size_t i = 0; i < count; ++i)
        to[i] = uint8_t(from[i] >> 8);
}

template <typename T, int Count> void TakeFirst(const T* from, int stride, T* to, int width)
{
    for (int i = 0; i < width; ++i)
        for (int k = 0; k < Count; ++k)
            to[i * Count + k] = from[i * stride + k];
}

float InUnitRange(float value)
{
    return std::isfinite(value) ? std::clamp(value, 0.f, 1.f) : 1;
}

float FromHalf(uint16_t half)
{
    const int exponent = half >> 10 & 31, fraction = half & 1023;
    const float value = exponent == 0 ? std::ldexp(float(fraction), -24)
        : exponent == 31              ? 65504.f
                                      : std::ldexp(float(fraction + 1024), exponent - 25);
    return half & 0x8000 ? -value : value;
}

} // namespace

TIEPixelFormat IETIFFPixelFormat(const TTIFFReaderContext& page, bool native)
{
    const bool isGray = page.IsGray();
    switch (KindOf(page)) {
    case NoSamples:
        return ieNull;
    case Bits:
        return ie1g;
    case Floats:
        return isGray ? ie32f : native ? ie48RGB : ie24RGB;
    case Bytes:
    case Words:
        break;
    }
    if (page.SamplesPerPixel < page.ColorSamples())
        return ieNull;
    if (!native)
        return ie24RGB;
    const bool isDeep = page.BitsPerSample > 8;
    switch (page.PhotometricInterpretation) {
    case iephWhiteIsZero:
    case iephBlackIsZero:
        return isDeep ? ie16g : ie8g;
    case iephPalette:
        return ie8p;
    case iephCMYK:
        return ieCMYK;
    case iephRGB:
        return isDeep && !IsPackedColor(page) ? ie48RGB : ie24RGB;
    default:
        return ie24RGB;
    }
}

TTIFFPixelWriter::TTIFFPixelWriter(const TTIFFReaderContext& page, TIEBitmap& target, TIOParams& params)
    : fPage(page)
    , fTarget(target)
    , fAlpha(target.AlphaChannelOpt())
    , fParams(params)
    , fSamples(page.SamplesPerPixel)
    , fColors(page.ColorSamples())
    , fAlphaSample(page.AlphaSample())
{
    const int bits = std::min(page.BitsPerSample, 8);
    const int highest = (1 << bits) - 1;
    for (int i = 0; i < 256; ++i) {
        const int value = std::min(i, highest);
        int level = bits == 7 ? value * 2 : (value * 255 + highest / 2) / highest;
        if (page.PhotometricInterpretation == iephPalette)
            level = i;
        if (page.IsGray() && page.SampleFormat == iesfSigned && bits == 8)
            level ^= 0x80;
        fLevels[size_t(i)] = uint8_t(level);
    }
}

void TTIFFPixelWriter::Convert(const void* colors, TIECMSColorSpace space, int x, int y, int width)
{
    IEConvertDecodedRow(colors, space, fTarget.Scanline<TRGB>(y) + x, width, fParams);
}

void TTIFFPixelWriter::WriteBGR(const TRGB* colors, int x, int y, int width)
{
    Convert(colors, iecmsBGR, x, y, width);
}

void TTIFFPixelWriter::WriteRow(const uint8_t* samples, int x, int y, int width)
{
    switch (KindOf(fPage)) {
    case Bits:
        WriteBits(samples, x, y, width);
        break;
    case Bytes:
        WriteBytes(Unpack(samples, width), x, y, width);
        break;
    case Words:
        WriteWords(UnpackWords(samples, width), x, y, width);
        break;
    case Floats:
        WriteFloats(ToFloats(samples, width), x, y, width);
        break;
    case NoSamples:
        break;
    }
}

// ---- Samples of any depth, one by one

const uint8_t* TTIFFPixelWriter::Unpack(const uint8_t* packed, int width)
{
    const int bits = fPage.BitsPerSample;
    const size_t count = size_t(width) * size_t(fSamples);
    const bool isSignedGray = fPage.IsGray() && fPage.SampleFormat == iesfSigned;
    if (bits == 8 && !isSignedGray)
        return packed;
    fUnpacked.resize(count);
    const unsigned mask = (1u << bits) - 1;
    unsigned window = 0;
    int there = 0;
    for (size_t i = 0; i < count; ++i) {
        if (there < bits) {
            window = window << 8 | *packed++;
            there += 8;
        }
        there -= bits;
        fUnpacked[i] = fLevels[window >> there & mask];
    }
    return fUnpacked.data();
}

const uint16_t* TTIFFPixelWriter::UnpackWords(const uint8_t* packed, int width)
{
    const int bits = fPage.BitsPerSample;
    if (bits == 16)
        return reinterpret_cast<const uint16_t*>(packed);
    const size_t count = size_t(width) * size_t(fSamples);
    fUnpackedWords.resize(count);
    const unsigned mask = (1u << bits) - 1;
    unsigned window = 0;
    int there = 0;
    for (size_t i = 0; i < count; ++i) {
        for (; there < bits; there += 8)
            window = window << 8 | *packed++;
        there -= bits;
        fUnpackedWords[i] = uint16_t((window >> there & mask) << (16 - bits));
    }
    return fUnpackedWords.data();
}

// Integers become 0 to 1.
const float* TTIFFPixelWriter::ToFloats(const uint8_t* samples, int width)
{
    const size_t count = size_t(width) * size_t(fSamples);
    const int bits = fPage.BitsPerSample;
    const bool isFloat = fPage.SampleFormat == iesfFloat;
    if (isFloat && bits == 32)
        return reinterpret_cast<const float*>(samples);
    fFloats.resize(count);
    const auto convert = [&]<typename T>(T, const auto& toFloat) {
        const T* from = reinterpret_cast<const T*>(samples);
        for (size_t i = 0; i < count; ++i)
            fFloats[i] = toFloat(from[i]);
    };
    if (isFloat && bits == 16)
        convert(uint16_t(), FromHalf);
    else if (isFloat)
        convert(double(), [](double v) { return float(std::clamp(v, -3e38, 3e38)); });
    else if (fPage.SampleFormat == iesfSigned)
        convert(int32_t(), [](int32_t v) { return float(v / 2147483647.0); });
    else
        convert(uint32_t(), [](uint32_t v) { return float(v / 4294967295.0); });
    return fFloats.data();
}

// The samples without those that are no colours.
template <typename T> const T* TTIFFPixelWriter::TakeColors(const T* samples, int width, std::vector<T>& to) const
{
    if (fSamples == fColors)
        return samples;
    to.resize(size_t(width) * size_t(fColors));
    if (fColors == 1)
        TakeFirst<T, 1>(samples, fSamples, to.data(), width);
    else if (fColors == 3)
        TakeFirst<T, 3>(samples, fSamples, to.data(), width);
    else
        TakeFirst<T, 4>(samples, fSamples, to.data(), width);
    return to.data();
}

template <typename T> void TTIFFPixelWriter::WriteAlpha(const T* samples, int x, int y, int width)
{
    if (!fAlpha || fAlphaSample < 0)
        return;
    uint8_t* alpha = fAlpha->Scanline(y) + x;
    const T* next = samples + fAlphaSample;
    for (int i = 0; i < width; ++i, next += fSamples)
        if constexpr (std::is_same_v<T, float>)
            alpha[i] = uint8_t(std::lround(InUnitRange(*next) * 255));
        else
            alpha[i] = uint8_t(*next >> (8 * sizeof(T) - 8));
}

// ---- Into the bitmap

void TTIFFPixelWriter::WriteBits(const uint8_t* bits, int x, int y, int width)
{
    uint8_t* to = fTarget.Scanline(y) + x / 8;
    const size_t count = size_t(width + 7) / 8;
    if (fPage.PhotometricInterpretation == iephWhiteIsZero)
        Invert(bits, to, count);
    else
        std::memcpy(to, bits, count);
}

void TTIFFPixelWriter::WriteLevels(const uint8_t* levels, int x, int y, int width)
{
    if (fPage.PhotometricInterpretation == iephWhiteIsZero) {
        fBytes.resize(size_t(width));
        Invert(levels, fBytes.data(), size_t(width));
        levels = fBytes.data();
    }
    if (fTarget.PixelFormat() == ie8g)
        std::memcpy(fTarget.Scanline(y) + x, levels, size_t(width));
    else
        Convert(levels, iecmsGray8, x, y, width);
}

void TTIFFPixelWriter::WriteBytes(const uint8_t* samples, int x, int y, int width)
{
    WriteAlpha(samples, x, y, width);
    const uint8_t* colors = TakeColors(samples, width, fBytes);
    const size_t count = size_t(width) * size_t(fColors);
    switch (fPage.PhotometricInterpretation) {
    case iephWhiteIsZero:
    case iephBlackIsZero:
        WriteLevels(colors, x, y, width);
        break;
    case iephPalette:
        if (fTarget.PixelFormat() == ie8p) {
            std::memcpy(fTarget.Scanline(y) + x, colors, count);
        } else {
            TRGB* to = fTarget.Scanline<TRGB>(y) + x;
            for (size_t i = 0; i < count; ++i)
                to[i] = fPage.ColorMap[colors[i]];
        }
        break;
    case iephCMYK:
        fBytes.resize(count);
        if (fTarget.PixelFormat() == ieCMYK) {
            Invert(colors, fTarget.Scanline(y) + 4 * x, count);
        } else {
            Invert(colors, fBytes.data(), count);
            Convert(fBytes.data(), iecmsCMYK, x, y, width);
        }
        break;
    case iephYCbCr:
        Convert(colors, iecmsYCBCR, x, y, width);
        break;
    case iephICCLab: // a and b count from the middle
        fBytes.resize(count);
        for (size_t i = 0; i < count; ++i)
            fBytes[i] = uint8_t(colors[i] ^ (i % 3 ? 0x80 : 0));
        Convert(fBytes.data(), iecmsCIELab, x, y, width);
        break;
    case iephCIELab:
        Convert(colors, iecmsCIELab, x, y, width);
        break;
    default:
        Convert(colors, iecmsRGB, x, y, width);
        break;
    }
}

void TTIFFPixelWriter::WriteWords(const uint16_t* samples, int x, int y, int width)
{
    if (IsPackedColor(fPage)) {
        TRGB* to = fTarget.Scanline<TRGB>(y) + x;
        const auto level = [](int word, int shift) { return uint8_t((word >> shift & 31) * 8); };
        for (int i = 0; i < width; ++i)
            to[i] = { level(samples[i], 0), level(samples[i], 5), level(samples[i], 10) };
        return;
    }
    const TIEPixelFormat format = fTarget.PixelFormat();
    const size_t count = size_t(width) * size_t(fSamples);
    if (format == ie16g) {
        WriteAlpha(samples, x, y, width);
        const uint16_t* levels = TakeColors(samples, width, fWords);
        const int flip = (fPage.PhotometricInterpretation == iephWhiteIsZero ? 0xFFFF : 0)
            ^ (fPage.SampleFormat == iesfSigned ? 0x8000 : 0);
        uint16_t* to = fTarget.Scanline<uint16_t>(y) + x;
        for (int i = 0; i < width; ++i)
            to[i] = uint16_t(levels[i] ^ flip);
    } else if (fPage.PhotometricInterpretation == iephRGB) {
        WriteAlpha(samples, x, y, width);
        const uint16_t* colors = TakeColors(samples, width, fWords);
        if (format == ie48RGB)
            std::copy_n(colors, size_t(width) * 3, fTarget.Scanline<uint16_t>(y) + 3 * x);
        else
            Convert(colors, iecmsRGB48, x, y, width);
    } else {
        fUnpacked.resize(count);
        if (fPage.IsGray() && fPage.IsFromLookMolli)
            std::transform(samples, samples + count, fUnpacked.begin(), [](uint16_t v) { return uint8_t(v >> 4); });
        else
            HighBytes(samples, fUnpacked.data(), count);
        if (fPage.IsGray() && fPage.SampleFormat == iesfSigned)
            for (uint8_t& level : fUnpacked)
                level ^= 0x80;
        WriteBytes(fUnpacked.data(), x, y, width);
    }
}

void TTIFFPixelWriter::WriteFloats(const float* samples, int x, int y, int width)
{
    WriteAlpha(samples, x, y, width);
    const float* colors = TakeColors(samples, width, fFloatColors);
    if (fTarget.PixelFormat() == ie32f) {
        float* to = fTarget.Scanline<float>(y) + x;
        const bool isInverted = fPage.PhotometricInterpretation == iephWhiteIsZero;
        // Levels that will be stretched keep their range until then.
        const bool isLimited = fPage.Predictor == 3 && !fParams.TIFF_Normalize32fImages;
        for (int i = 0; i < width; ++i) {
            const float level = isLimited ? InUnitRange(colors[i]) : colors[i];
            to[i] = isInverted ? 1 - level : level;
        }
        return;
    }
    // Floating point numbers are light intensities, shown with the gamma of a screen.
    const float exponent = fPage.SampleFormat == iesfFloat ? 0.4547069271758437f : 1;
    const size_t count = size_t(width) * 3;
    fWords.resize(count);
    for (size_t i = 0; i < count; ++i)
        fWords[i] = uint16_t(std::pow(InUnitRange(colors[i]), exponent) * 65535);
    if (fTarget.PixelFormat() == ie48RGB)
        std::copy_n(fWords.data(), count, fTarget.Scanline<uint16_t>(y) + 3 * x);
    else
        Convert(fWords.data(), iecmsRGB48, x, y, width);
}
