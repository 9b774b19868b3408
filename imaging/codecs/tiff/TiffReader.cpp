#include "imaging/bitmap/Bitmap.h"
#include "imaging/codecs/tiff/TiffCodec.h"
#include "imaging/codecs/tiff/TiffDecompress.h"
#include "imaging/codecs/tiff/TiffJpeg.h"
#include "imaging/codecs/tiff/TiffPixels.h"
#include "imaging/codecs/tiff/TiffStrips.h"
#include "imaging/io/annotations/ImagingAnnot.h"
#include "imaging/io/annotations/ZidarUdAnnot.h"
#include "imaging/io/blocks/IptcInfo.h"
#include "imaging/io/icc/IccProfile.h"
#include "imaging/io/metadata/ExifTagTables.h"
#include "imaging/io/metadata/ExifTags.h"
#include "imaging/io/metadata/MetadataBlocks.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/settings/IOSettings.h"
#include "imaging/io/streams/DecodingBudget.h"

#include <cmath>

namespace {

TIOTIFFCompression CompressionOf(const TTIFFReaderContext& page)
{
    switch (page.Compression) {
    case iecompNone:
        return ioTIFF_UNCOMPRESSED;
    case iecompCCITTRLE:
        return ioTIFF_CCITT1D;
    case iecompCCITTG3:
        return page.T4Options & 1 ? ioTIFF_G3FAX2D : ioTIFF_G3FAX1D;
    case iecompCCITTG4:
        return ioTIFF_G4FAX;
    case iecompLZW:
        return ioTIFF_LZW;
    case iecompOldJPEG:
        return ioTIFF_OLDJPEG;
    case iecompJPEG:
        return ioTIFF_JPEG;
    case iecompDeflate:
        return ioTIFF_DEFLATE;
    case iecompPackBits:
        return ioTIFF_PACKBITS;
    case iecompOldDeflate:
        return ioTIFF_ZIP;
    default:
        return ioTIFF_UNKNOWN;
    }
}

TIOTIFFPhotometInterpret PhotometricOf(int64_t photometric)
{
    constexpr TIOTIFFPhotometInterpret Known[] = { ioTIFF_WHITEISZERO, ioTIFF_BLACKISZERO, ioTIFF_RGB,
        ioTIFF_RGBPALETTE, ioTIFF_TRANSPMASK, ioTIFF_CMYK, ioTIFF_YCBCR, ioTIFF_WHITEISZERO, ioTIFF_CIELAB };
    return photometric >= 0 && photometric < int64_t(std::size(Known)) ? Known[photometric] : ioTIFF_WHITEISZERO;
}

// ---- The record

void ReadMetadata(const TIETIFFIFDReader& page, TIOParams& params)
{
    if (params.GetMetaData) {
        params.IPTC_Info->Clear();
        params.IPTC_Info->LoadFromStandardBuffer(page.ReadRawData(tagIPTC));
        const int xmp = page.FindTAG(tagXMP);
        const bool isPacket = xmp >= 0 && (page.GetDataType(xmp) == ttByte || page.GetDataType(xmp) == ttUndefined);
        params.XMP_Info = isPacket ? page.GetRawData(xmp) : QByteArray();
    }
    params.TIFF_PhotoshopImageResources = page.ReadRawData(tagPhotoshopResources);
    params.TIFF_PhotoshopImageSourceData = page.ReadRawDataAsStream(tagPhotoshopSourceData);
    params.ResetInfo(ierAnnotations);
    if (const QByteArray marks = page.ReadRawData(tagImagingAnnot); !marks.isEmpty())
        params.ImagingAnnot().LoadFromStandardBuffer(marks);
    params.ZidarUdAnnot->LoadFromBuffer(page.ReadRawData(IEIOSettings().ObjectsTIFFTag));
    params.FreeInputICCProfile();
    if (const QByteArray profile = page.ReadRawData(tagICCProfile); !profile.isEmpty())
        params.InputICCProfile().LoadFromBuffer(profile);
}

void FillParams(const TTIFFReaderContext& page, TIOParams& params)
{
    const TIETIFFIFDReader& ifd = page.MainIFD;
    const auto number = [&ifd](int tag, int64_t item, int64_t value) { return int(ifd.ReadInteger(tag, item, value)); };
    params.BitsPerSample = page.BitsPerSample;
    params.SamplesPerPixel = page.SamplesPerPixel;
    params.Width = params.OriginalWidth = page.ImageWidth;
    params.Height = params.OriginalHeight = page.ImageHeight;
    params.TIFF_BigTIFF = ifd.IsBigTIFF;
    params.TIFF_ByteOrder = ifd.LittleEndian ? ioLittleEndian : ioBigEndian;
    params.TIFF_Compression = CompressionOf(page);
    if (const int quality = IETIFFJpegQuality(page); quality > 0)
        params.TIFF_JPEGQuality = quality;
    // Some writers call black and white pages RGB.
    const int64_t stated = ifd.ReadInteger(tagPhotometric, 0, page.PhotometricInterpretation);
    params.TIFF_PhotometInterpret = PhotometricOf(stated == iephRGB ? page.PhotometricInterpretation : stated);
    params.TIFF_PlanarConf = page.PlanarConfiguration;
    params.TIFF_DocumentName = ifd.ReadString(tagDocumentName);
    params.TIFF_ImageDescription = ifd.ReadString(tagImageDescription);
    params.TIFF_PageName = ifd.ReadString(tagPageName);
    params.TIFF_PageNumber = number(tagPageNumber, 0, 0);
    params.TIFF_PageCount = number(tagPageNumber, 1, 0);
    params.TIFF_FillOrder = page.FillOrder;
    params.TIFF_NewSubfileType = number(tagNewSubfileType, 0, 0);
    params.ColorMap = page.ColorMap;

    IEReadEXIFTags(ifd, params, false);
    const double scale = ifd.ReadInteger(tagResolutionUnit, 0, 2) == 3 ? 2.54 : 1;
    const auto position = [&](int tag) { return int(std::clamp(ifd.ReadURational(tag, 0, 0) * scale, -1e9, 1e9)); };
    params.TIFF_XPos = position(tagXPosition);
    params.TIFF_YPos = position(tagYPosition);
    ReadMetadata(ifd, params);
}

// ---- The image

// The bitmap or, where they are more, the samples of all strips and tiles; and one strip on its way there.
bool Claim(const TTIFFReaderContext& page, TIEPixelFormat format, const TProgressRec& progress)
{
    const int bitmapBits = IEBitsPerPixel(format) + (page.AlphaSample() >= 0 ? 8 : 0);
    const double bitmap = std::ceil(double(page.ImageWidth) * bitmapBits / 32) * 4 * page.ImageHeight;
    const double rows = page.IsTiled ? double(page.StripsInPlane()) * page.StripHeight : page.ImageHeight;
    const double rowBytes = double(page.RowBytes()) * page.Planes();
    const double buffer = page.Compression == iecompNone ? 0 : rowBytes * page.StripHeight;
    return IEClaimDecoded(std::max(bitmap, rows * rowBytes) + buffer, progress);
}

bool CanDecode(const TTIFFReaderContext& page)
{
    if (!page.IsJPEG() && page.IsSubSampled() && (page.SamplesPerPixel != 3 || page.BitsPerSample != 8))
        return false;
    return page.IsJPEG() ? page.BitsPerSample == 8 : IECanDecompressTIFF(page);
}

// Stretches levels that leave the range of 0 to 1 into it.
void Normalize(TIEBitmap& bitmap)
{
    float lowest = 0, highest = 1;
    const auto forEach = [&bitmap](const auto& work) {
        for (int y = 0; y < bitmap.Height(); ++y)
            for (float& level : std::span(bitmap.Scanline<float>(y), size_t(bitmap.Width())))
                work(level);
    };
    forEach([&](float& level) {
        if (!std::isfinite(level))
            level = std::isinf(level) && level < 0 ? 0 : 1;
        lowest = std::min(lowest, level);
        highest = std::max(highest, level);
    });
    if (lowest == 0 && highest == 1)
        return;
    const double scale = 1 / (double(highest) - lowest);
    forEach([&](float& level) { level = float((double(level) - lowest) * scale); });
}

// Colours that were multiplied by their alpha are never brighter than it. Some writers only say that they multiplied.
template <typename T> void DivideByAlpha(TIEBitmap& bitmap)
{
    constexpr int Highest = std::numeric_limits<T>::max(), LevelsOfAlpha = Highest / 255;
    const TIEBitmap& alpha = *bitmap.AlphaChannelOpt();
    const int channels = bitmap.ChannelCount();
    const auto forEach = [&](const auto& work) {
        for (int y = 0; y < bitmap.Height(); ++y) {
            const uint8_t* a = alpha.Scanline(y);
            T* color = bitmap.Scanline<T>(y);
            for (int x = 0; x < bitmap.Width(); ++x, color += channels)
                if (a[x] < 255 && !work(color, a[x]))
                    return false;
        }
        return true;
    };
    constexpr int Rounding = 3;
    const bool areMultiplied = forEach([&](const T* color, int a) {
        return std::all_of(color, color + channels, [&](int c) { return c <= (a + Rounding) * LevelsOfAlpha; });
    });
    if (areMultiplied)
        forEach([&](T* color, int a) {
            for (int i = 0; i < channels; ++i)
                color[i] = T(std::min(color[i] * 255 / std::max(a, 1), Highest));
            return true;
        });
}

void FinishAlpha(const TTIFFReaderContext& page, TIEBitmap& bitmap)
{
    TIEBitmap* const alpha = bitmap.AlphaChannelOpt();
    if (!alpha)
        return;
    alpha->SyncFull();
    // Nobody stores an invisible picture: the sample was something else.
    if (!page.MainIFD.Has(tagExtraSamples) && alpha->IsBlank() && alpha->Scanline(0)[0] == 0)
        bitmap.RemoveAlphaChannel();
    else if (page.IsAlphaAssociated() && !alpha->Full() && !IEIsGrayFormat(bitmap.PixelFormat()))
        bitmap.PixelFormat() == ie48RGB       ? DivideByAlpha<uint16_t>(bitmap)
            : bitmap.PixelFormat() == ie24RGB ? DivideByAlpha<uint8_t>(bitmap)
                                              : void();
}

bool ReadImage(const TTIFFReaderContext& page, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
{
    const TIEPixelFormat format = IETIFFPixelFormat(page, params.NativePixelFormat);
    if (page.StripOffsets.empty() && page.Compression != iecompOldJPEG)
        return progress.AbortDamaged("it doesn't tell where its pixels are");
    if (format == ieNull || !CanDecode(page))
        return progress.AbortUnsupported(
            QStringLiteral("TIFF with compression %1, colour model %2 and %3 samples of %4 bits")
                .arg(page.Compression)
                .arg(page.PhotometricInterpretation)
                .arg(page.SamplesPerPixel)
                .arg(page.BitsPerSample));
    if (!Claim(page, format, progress))
        return false;
    bitmap.RemoveAlphaChannel();
    if (!bitmap.Allocate(page.ImageWidth, page.ImageHeight, format))
        return progress.AbortNoMemory();
    if (page.Compression == iecompOldJPEG) {
        IEReadOldJpegTIFF(page, bitmap, progress);
    } else {
        if (format == ie8p)
            bitmap.SetPalette(page.ColorMap);
        if (page.AlphaSample() >= 0)
            bitmap.AlphaChannel().SetFull(false);
        IEReadTIFFStrips(page, bitmap, params, progress);
    }
    FinishAlpha(page, bitmap);
    if (format == ie32f) {
        if (params.TIFF_Normalize32fImages)
            Normalize(bitmap);
        if (!params.NativePixelFormat)
            bitmap.SetPixelFormat(ie24RGB);
    }
    return true;
}

// The page's directory, or that of its sub-image. False, without a failure, when there is no such page.
bool FindPage(TIETIFFIFDReader& directory, TIOParams& params, TProgressRec& progress)
{
    uint64_t firstIFD = 0;
    int count = 0;
    if (!directory.ReadHeader(firstIFD))
        return progress.AbortDamaged("its header can't be read");
    const bool found = directory.ReadIFD(params.TIFF_ImageIndex, firstIFD, count);
    params.ImageCount = count;
    if (found && params.TIFF_SubIndex >= 0)
        if (TIETIFFIFDReader sub = directory.SubIFD(tagSubIFDs, params.TIFF_SubIndex); sub.NumTags() > 0)
            directory = sub;
    return found;
}

} // namespace

void ReadTIFFStream(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly)
{
    const TIEBudgetScope budget(stream, progress);
    TIETIFFIFDReader directory(stream, stream.pos());
    if (!FindPage(directory, params, progress))
        return;
    TTIFFReaderContext page(directory);
    const bool isValid = page.IsValid();
    if (isValid && page.IsTiled && params.TIFF_GetTile >= 0)
        page.SelectTile(params.TIFF_GetTile);
    FillParams(page, params);
    if (!isValid) {
        page.BitsPerSample < 0 ? progress.AbortUnsupported("TIFF with samples of different depths")
                               : progress.AbortDamaged("its size or layout is impossible");
        return;
    }
    if (paramsOnly)
        return;
    if (!ReadImage(page, bitmap, params, progress))
        return;
    IEFinishColors(bitmap, params);
    if (params.TIFF_EnableAdjustOrientation)
        IETurnUpright(bitmap, params);
}
