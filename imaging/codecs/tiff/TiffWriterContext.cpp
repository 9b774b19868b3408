#include "imaging/codecs/tiff/TiffWriterContext.h"

#include "imaging/bitmap/Vectorise.h"
#include "imaging/io/metadata/RowColors.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/processing/pixels/TwoColors.h"

#include <cstring>

namespace {

IE_VECTORISED void InvertSamples(const uint8_t* from, uint8_t* to, size_t count)
{
    for (size_t i = 0; i < count; ++i)
        to[i] = uint8_t(~from[i]);
}

IE_VECTORISED void ToRGB(const TRGB* from, uint8_t* to, int count)
{
    for (int i = 0; i < count; ++i) {
        to[3 * i] = from[i].r;
        to[3 * i + 1] = from[i].g;
        to[3 * i + 2] = from[i].b;
    }
}

void ToInks(const uint8_t* from, std::span<uint8_t> to, int count)
{
    ConvertColorFunction(from, iecmsBGR, to.data(), iecmsCMYK, count, nullptr);
    InvertSamples(to.data(), to.data(), size_t(count) * 4);
}

bool IsGrayRamp(std::span<const TRGB> palette)
{
    for (size_t i = 0; i < palette.size(); ++i)
        if (const auto level = uint8_t(i); palette[i] != TRGB { level, level, level })
            return false;
    return true;
}

int CompressionOf(TIOTIFFCompression compression)
{
    constexpr int Ids[] = { iecompNone, iecompCCITTRLE, iecompCCITTG3, iecompCCITTG3, iecompCCITTG4, iecompLZW,
        iecompOldJPEG, iecompJPEG, iecompPackBits, iecompOldDeflate, iecompOldDeflate, iecompNone };
    return compression < std::size(Ids) ? Ids[compression] : int(iecompNone);
}

} // namespace

TTIFFWriterContext::TTIFFWriterContext(const TIEBitmap& bitmap, TIOParams& params)
    : fBitmap(bitmap)
{
    Compression = CompressionOf(params.TIFF_Compression);
    const bool wantsOneBit = params.SamplesPerPixel == 1 && params.BitsPerSample == 1;
    switch (bitmap.PixelFormat()) {
    case ie1g:
        wantsOneBit&& params.TIFF_PhotometInterpret != ioTIFF_RGBPALETTE ? PlanBits() : PlanColors(params);
        break;
    case ie8p:
        PlanPalette();
        break;
    case ie16g:
        BitsPerSample = 16;
        break;
    case ie32f:
        BitsPerSample = 32;
        break;
    case ieCMYK:
        Colors = 4;
        Photometric = iephCMYK;
        break;
    case ie48RGB:
        BitsPerSample = 16;
        Colors = 3;
        Photometric = iephRGB;
        break;
    case ie24RGB:
        wantsOneBit ? PlanBits() : PlanColors(params);
        break;
    default:
        break;
    }
    if (Compression == iecompJPEG || Compression == iecompOldJPEG)
        PlanJPEG(params);
    PlanCompression(params);
    UpdateParams(params);
}

void TTIFFWriterContext::PlanBits()
{
    Kind = Bits;
    BitsPerSample = 1;
    if (fBitmap.PixelFormat() == ie1g)
        return;
    TRGB dark, light;
    if (const std::unique_ptr<TIEBitmap> bits = IEMake1BitBitmap(fBitmap, dark, light))
        fConverted = std::move(*bits);
}

// The entries keep their meaning: only a ramp from black to white is the same as gray levels.
void TTIFFWriterContext::PlanPalette()
{
    std::ranges::copy(fBitmap.Palette(), Palette.begin());
    Photometric = IsGrayRamp(Palette) ? iephBlackIsZero : iephPalette;
}

void TTIFFWriterContext::PlanColors(const TIOParams& params)
{
    if (fBitmap.PixelFormat() != ie24RGB) {
        fConverted.emplace().AssignEx(fBitmap);
        fConverted->SetPixelFormat(ie24RGB);
    }
    Colors = 3;
    Photometric = iephRGB;
    const bool isReducible = params.BitsPerSample <= 8 || params.BitsPerSample == 16;
    if (params.SamplesPerPixel <= 2 && isReducible && !fBitmap.HasAlphaChannel(true)) {
        PlanReduced(std::max(params.BitsPerSample, 1));
    } else if (params.TIFF_PhotometInterpret == ioTIFF_CMYK && params.SamplesPerPixel == 4) {
        Colors = 4;
        Photometric = iephCMYK;
    } else if (params.TIFF_PhotometInterpret == ioTIFF_CIELAB && !fBitmap.HasAlphaChannel(true)) {
        Kind = Lab;
        Photometric = iephCIELab;
    }
}

// One sample for each pixel: gray levels, or colours of a palette.
void TTIFFWriterContext::PlanReduced(int bits)
{
    Kind = Indexes;
    Colors = 1;
    fQuantizer = std::make_unique<TIEQuantizer>(Bitmap(), Palette, 1 << std::min(bits, 8));
    const bool isGray = fQuantizer->GrayScale();
    Photometric = isGray ? iephBlackIsZero : iephPalette;
    BitsPerSample = isGray ? bits : std::min(bits, 8);
    if (!isGray && (Compression == iecompJPEG || Compression == iecompOldJPEG))
        Compression = iecompLZW;
}

void TTIFFWriterContext::PlanJPEG(const TIOParams& params)
{
    Kind = JPEG;
    BitsPerSample = 8;
    fQuantizer.reset();
    fConverted.reset();
    switch (params.TIFF_JPEGColorSpace) {
    case ioJPEG_GRAYLEV:
        Colors = 1;
        Photometric = iephBlackIsZero;
        break;
    case ioJPEG_CMYK:
        Colors = 4;
        Photometric = iephCMYK;
        break;
    case ioJPEG_YCbCr:
        Colors = 3;
        Photometric = iephYCbCr;
        break;
    default:
        Colors = 3;
        Photometric = iephRGB;
    }
}

void TTIFFWriterContext::PlanCompression(const TIOParams& params)
{
    if (IsFax() && Kind != Bits)
        Compression = iecompLZW;
    if (IsFax())
        Photometric = iephWhiteIsZero;
    T4Options = params.TIFF_Compression == ioTIFF_G3FAX2D;
    HasAlpha = Kind == Samples && Bitmap().HasAlphaChannel(true);
    if (Compression == iecompLZW && Photometric == iephRGB && BitsPerSample == 8 && !HasAlpha)
        Predictor = 2;
}

void TTIFFWriterContext::UpdateParams(TIOParams& params) const
{
    if (Compression == iecompNone)
        params.TIFF_Compression = ioTIFF_UNCOMPRESSED;
    else if (Compression == iecompLZW)
        params.TIFF_Compression = ioTIFF_LZW;
    params.BitsPerSample = BitsPerSample;
    params.SamplesPerPixel = Colors;
    constexpr TIOTIFFPhotometInterpret Interpretations[] = { ioTIFF_WHITEISZERO, ioTIFF_BLACKISZERO, ioTIFF_RGB,
        ioTIFF_RGBPALETTE, ioTIFF_TRANSPMASK, ioTIFF_CMYK, ioTIFF_YCBCR, ioTIFF_RGB, ioTIFF_CIELAB };
    params.TIFF_PhotometInterpret = Interpretations[Photometric];
}

// ---- Rows

const uint8_t* TTIFFWriterContext::Row(int y)
{
    fRow.resize(RowBytes());
    switch (Kind) {
    case Bits:
        return BitRow(y);
    case Indexes:
        return IndexRow(y);
    case Lab:
        ConvertColorFunction(Bitmap().Scanline(y), iecmsBGR, fRow.data(), iecmsCIELab, Bitmap().Width(), nullptr);
        return fRow.data();
    default:
        return SampleRow(y);
    }
}

const uint8_t* TTIFFWriterContext::BitRow(int y)
{
    if (Photometric != iephWhiteIsZero)
        return Bitmap().Scanline(y);
    InvertSamples(Bitmap().Scanline(y), fRow.data(), fRow.size());
    return fRow.data();
}

const uint8_t* TTIFFWriterContext::IndexRow(int y)
{
    const int width = Bitmap().Width();
    fIndexes.resize(size_t(width));
    fQuantizer->GetRGBIndexes(Bitmap().Scanline<TRGB>(y), fIndexes.data(), width);
    if (BitsPerSample == 8)
        return fIndexes.data();
    if (BitsPerSample == 16) {
        auto* levels = reinterpret_cast<uint16_t*>(fRow.data());
        for (size_t i = 0; i < fIndexes.size(); ++i)
            levels[i] = uint16_t(fIndexes[i] * 257);
        return fRow.data();
    }
    unsigned window = 0;
    int pending = 0;
    uint8_t* to = fRow.data();
    for (const uint8_t index : fIndexes) {
        window = window << BitsPerSample | index;
        pending += BitsPerSample;
        if (pending >= 8) {
            pending -= 8;
            *to++ = uint8_t(window >> pending);
        }
    }
    if (pending > 0)
        *to = uint8_t(window << (8 - pending));
    return fRow.data();
}

const uint8_t* TTIFFWriterContext::SampleRow(int y)
{
    const TIEBitmap& bitmap = Bitmap();
    const int width = bitmap.Width();
    const size_t colorBytes = size_t(width) * size_t(Colors * BitsPerSample / 8);
    if (bitmap.PixelFormat() == ie24RGB && Photometric == iephCMYK)
        ToInks(bitmap.Scanline(y), fRow, width);
    else if (bitmap.PixelFormat() == ie24RGB)
        ToRGB(bitmap.Scanline<TRGB>(y), fRow.data(), width);
    else if (bitmap.PixelFormat() == ieCMYK)
        InvertSamples(bitmap.Scanline(y), fRow.data(), colorBytes);
    else if (HasAlpha)
        std::memcpy(fRow.data(), bitmap.Scanline(y), colorBytes);
    else
        return bitmap.Scanline(y);
    if (Predictor == 2)
        TakeDifferences();
    if (!HasAlpha)
        return fRow.data();
    BitsPerSample == 32 ? AddAlpha<float>(y) : BitsPerSample == 16 ? AddAlpha<uint16_t>(y) : AddAlpha<uint8_t>(y);
    return fWithAlpha.data();
}

// Each channel's difference from the pixel to the left.
void TTIFFWriterContext::TakeDifferences()
{
    for (size_t i = fRow.size() - 1; i >= 3; --i)
        fRow[i] = uint8_t(fRow[i] - fRow[i - 3]);
}

template <typename T> void TTIFFWriterContext::AddAlpha(int y)
{
    const size_t width = size_t(Bitmap().Width()), colors = size_t(Colors);
    fAlphaRow.resize(width);
    fWithAlpha.resize(RowBytes());
    Bitmap().CopyAlphaRow(y, fAlphaRow.data());
    const T opaque = std::is_floating_point_v<T> ? T(1) : std::numeric_limits<T>::max();
    const T* from = reinterpret_cast<const T*>(fRow.data());
    T* to = reinterpret_cast<T*>(fWithAlpha.data());
    for (size_t x = 0; x < width; ++x) {
        to = std::copy_n(from, colors, to);
        from += colors;
        *to++ = T(fAlphaRow[x] * opaque / 255);
    }
}
