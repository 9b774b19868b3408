#include "imaging/io/metadata/ExifThumbnail.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/codecs/jpeg/NativeJpeg.h"
#include "imaging/io/metadata/ExifTagTables.h"
#include "imaging/io/metadata/Orientation.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/tiff/IfdReader.h"
#include "platform/Streams.h"

namespace {

constexpr int LargestSide = 1024;
constexpr int Quality = 85;

bool IsThumbnailSize(int64_t width, int64_t height)
{
    return width > 0 && height > 0 && width <= LargestSide && height <= LargestSide;
}

bool DecodeJPEG(const QByteArray& data, TIEBitmap& bitmap)
{
    std::atomic<bool> aborting = false;
    TIEBlockStream stream(data);
    try {
        TIENativeJPEG jpeg;
        jpeg.CreateErrorManager(&aborting);
        jpeg.Decomp_CreateDecompress();
        jpeg.Decomp_SetupReadStream(stream);
        jpeg.Decomp_ReadHeader(true);
        const int width = jpeg.Decomp_GetImageWidth(), height = jpeg.Decomp_GetImageHeight();
        if (!IsThumbnailSize(width, height) || !bitmap.Allocate(width, height))
            return false;
        jpeg.Decomp_SetOutColorSpace(iejcRGB);
        jpeg.Decomp_StartDecompress();
        while (jpeg.Decomp_GetOutputScanline() < height) {
            uint8_t* row = bitmap.Scanline(jpeg.Decomp_GetOutputScanline());
            jpeg.Decomp_ReadScanlines(&row, 1);
        }
        jpeg.Decomp_FinishDecompress();
        return true;
    } catch (const EIEJpegException&) {
        return false;
    }
}

QByteArray EncodeJPEG(const TIEBitmap& bitmap)
{
    std::atomic<bool> aborting = false;
    TIEMemoryStream stream;
    try {
        TIENativeJPEG jpeg;
        jpeg.CreateErrorManager(&aborting);
        jpeg.Comp_CreateCompress();
        jpeg.Comp_SetupWriteStream(stream);
        jpeg.Comp_SetImageSize(bitmap.Width(), bitmap.Height());
        jpeg.Comp_SetInColorSpace(iejcRGB);
        jpeg.Comp_SetDefaults();
        jpeg.Comp_SetQuality(Quality, true);
        jpeg.Comp_SetOptimizeCoding(true);
        jpeg.Comp_SetWriteJFIFHeader(false);
        jpeg.Comp_StartCompress(true);
        for (int y = 0; y < bitmap.Height(); ++y) {
            const uint8_t* row = bitmap.Scanline(y);
            jpeg.Comp_WriteScanlines(&row, 1);
        }
        jpeg.Comp_FinishCompress();
        return stream.data();
    } catch (const EIEJpegException&) {
        return {};
    }
}

QByteArray JPEGData(const TIETIFFIFDReader& directory)
{
    const bool isStrip = !directory.Has(tagJPEGData);
    const auto compression = directory.ReadInteger(tagCompression, 0, 6);
    if (isStrip && compression != 6 && compression != 7)
        return {};
    const auto offset = uint64_t(directory.ReadInteger(isStrip ? tagStripOffsets : tagJPEGData, 0, 0));
    const int64_t length = directory.ReadInteger(isStrip ? tagStripByteCounts : tagJPEGDataLength, 0, 0);
    constexpr int64_t largest = int64_t(LargestSide) * LargestSide * 3;
    if (offset == 0 || length <= 0 || length > largest)
        return {};
    // A length that reaches behind the data is a common fault; the picture is often whole.
    QByteArray data(qsizetype(std::min(length, directory.BytesFrom(offset))), Qt::Uninitialized);
    return directory.ReadAt(offset, data.data(), data.size()) && data.startsWith("\xFF\xD8") ? data : QByteArray();
}

bool ReadPlainRGB(const TIETIFFIFDReader& directory, TIEBitmap& bitmap)
{
    const int64_t width = directory.ReadInteger(tagImageWidth, 0, 0);
    const int64_t height = directory.ReadInteger(tagImageLength, 0, 0);
    const bool isPlain = directory.ReadInteger(tagCompression, 0, 1) == 1
        && directory.ReadInteger(tagPhotometric, 0, 2) == 2 && directory.ReadInteger(tagSamplesPerPixel, 0, 3) == 3
        && directory.ReadInteger(tagBitsPerSample, 0, 8) == 8;
    if (!isPlain || !IsThumbnailSize(width, height))
        return false;
    const std::vector<int64_t> offsets = directory.ReadArrayIntegers(tagStripOffsets);
    const std::vector<int64_t> lengths = directory.ReadArrayIntegers(tagStripByteCounts);
    const int64_t size = width * height * 3;
    QByteArray pixels;
    for (size_t i = 0; i < std::min(offsets.size(), lengths.size()) && pixels.size() < size; ++i) {
        QByteArray strip(qsizetype(std::clamp<int64_t>(lengths[i], 0, size - pixels.size())), Qt::Uninitialized);
        if (!directory.ReadAt(uint64_t(offsets[i]), strip.data(), strip.size()))
            return false;
        pixels += strip;
    }
    if (pixels.size() < size || !bitmap.Allocate(int(width), int(height)))
        return false;
    for (int y = 0; y < height; ++y)
        IEGlobalSettings().ConvertColorFunction(
            pixels.constData() + y * width * 3, iecmsRGB, bitmap.Scanline(y), iecmsBGR, int(width), nullptr);
    return true;
}

bool IsSameImage(const TIEBitmap& a, const TIEBitmap& b)
{
    if (a.Width() != b.Width() || a.Height() != b.Height() || a.PixelFormat() != b.PixelFormat())
        return false;
    for (int y = 0; y < a.Height(); ++y)
        if (std::memcmp(a.Scanline(y), b.Scanline(y), size_t(a.Width()) * size_t(a.BitCount()) / 8) != 0)
            return false;
    return true;
}

} // namespace

bool IEReadThumbnail(const TIETIFFIFDReader& directory, TIEBitmap& bitmap, QByteArray& jpeg)
{
    jpeg = JPEGData(directory);
    if (!jpeg.isEmpty() && DecodeJPEG(jpeg, bitmap))
        return true;
    jpeg.clear();
    if (ReadPlainRGB(directory, bitmap))
        return true;
    bitmap.FreeImage();
    return false;
}

QByteArray IEStoredThumbnail(const TIOParams& params)
{
    if (!params.EXIF_Bitmap || params.EXIF_Bitmap->IsEmpty())
        return {};
    TIEBitmap stored;
    if (!params.EXIF_ThumbnailData.isEmpty() && DecodeJPEG(params.EXIF_ThumbnailData, stored)) {
        IEApplyEXIFOrientation(stored, params.TIFF_Orientation);
        if (IsSameImage(stored, *params.EXIF_Bitmap))
            return params.EXIF_ThumbnailData;
    }
    stored = *params.EXIF_Bitmap;
    IERevertEXIFOrientation(stored, params.TIFF_Orientation);
    return stored.SetPixelFormat(ie24RGB) ? EncodeJPEG(stored) : QByteArray();
}
