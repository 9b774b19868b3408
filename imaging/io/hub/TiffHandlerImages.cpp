// Pages from images and back.
#include "imaging/io/hub/IO.h"
#include "imaging/io/tiff/TiffHandler.h"
#include "platform/Streams.h"

namespace {

constexpr int64_t LargestInMemory = 64 << 20;

std::unique_ptr<QIODevice> MakeStream(const TIEBitmap& bitmap)
{
    if (int64_t(bitmap.RowLen()) * bitmap.Height() > LargestInMemory)
        return std::make_unique<TIETemporaryFileStream>();
    return std::make_unique<TIEMemoryStream>();
}

// A picture that was compressed with loss would grow many times over without it.
void KeepJPEGCompression(TIOParams& params)
{
    if (params.FileType == ioJPEG)
        params.TIFF_Compression = ioTIFF_JPEG;
}

} // namespace

bool TIETIFFHandler::InsertPageAsFile(const QString& fileName, int pageIndex)
{
    TZidarUdIO image;
    if (!image.LoadFromFileAuto(fileName)) {
        fError = image.Error();
        return false;
    }
    KeepJPEGCompression(image.Params());
    return InsertPageAsImage(image, pageIndex);
}

bool TIETIFFHandler::InsertPageAsStream(QIODevice& stream, int pageIndex)
{
    TZidarUdIO image;
    if (!image.LoadFromStream(stream)) {
        fError = image.Error();
        return false;
    }
    KeepJPEGCompression(image.Params());
    return InsertPageAsImage(image, pageIndex);
}

bool TIETIFFHandler::InsertPageAsImage(TZidarUdIO& image, int pageIndex)
{
    std::unique_ptr<QIODevice> file = MakeStream(image.CheckAttachedBitmap(true));
    const bool headers = std::exchange(image.StreamHeaders, false);
    const bool written = image.SaveToStream(*file, ioTIFF);
    image.StreamHeaders = headers;
    if (!written) {
        fError = image.Error();
        return false;
    }
    return Insert(IEOpenTIFF(std::move(file)), pageIndex, true);
}

bool TIETIFFHandler::GetPageBitmap(TIEBitmap& dest, int page)
{
    TIETemporaryFileStream file;
    if (!Page(page) || !WriteStream(file, page) || !file.seek(0))
        return false;
    TZidarUdIO image(dest);
    const bool loaded = image.LoadFromStream(file, ioTIFF);
    fError = image.Error();
    return loaded;
}
