#include "imaging/io/metadata/ExifThumbnail.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/io/libjpeg/NativeJpeg.h"
#include "imaging/io/metadata/ExifTagTables.h"
#include "imaging/io/metadata/RowColors.h"
#include "imaging/io/params/Thumbnail.h"
#include "imaging/io/tiff/IfdReader.h"
#include "imaging/processing/geometry/Orientation.h"
#include "platform/Streams.h"

namespace {

constexpr int LargestSide = 1024;

bool IsThumbnailSize(int64_t width, int64_t height)
{
    return width > 0 && height > 0 && width <= LargestSide && height <= LargestSide;
}

// Large images are no thumbnails, whatever the directory says.
bool IsThumbnailJPEG(const QByteArray& data)
{
    std::atomic<bool> aborting = false;
    TIEBlockStream stream(data);
    try {
        TIENativeJPEG jpeg;
        jpeg.CreateErrorManager(&aborting);
        jpeg.Decomp_CreateDecompress();
        jpeg.Decomp_SetupReadStream(stream);
        jpeg.Decomp_ReadHeader(true);
        return IsThumbnailSize(jpeg.Decomp_GetImageWidth(), jpeg.Decomp_GetImageHeight());
    } catch (const EIEJpegException&) {
        return false;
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
    constexpr int64_t Largest = int64_t(LargestSide) * LargestSide * 3;
    if (offset == 0 || length <= 0 || length > Largest)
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
        ConvertColorFunction(
            pixels.constData() + y * width * 3, iecmsRGB, bitmap.Scanline(y), iecmsBGR, int(width), nullptr);
    return true;
}

} // namespace

bool IEReadThumbnail(const TIETIFFIFDReader& directory, TIEThumbnail& thumbnail, int orientation)
{
    if (const QByteArray jpeg = JPEGData(directory); !jpeg.isEmpty() && IsThumbnailJPEG(jpeg)) {
        thumbnail.SetStored(jpeg, orientation);
        return true;
    }
    auto bitmap = std::make_unique<TIEBitmap>();
    if (!ReadPlainRGB(directory, *bitmap))
        return false;
    IEApplyEXIFOrientation(*bitmap, orientation);
    thumbnail = std::move(bitmap);
    return true;
}
