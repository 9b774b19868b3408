// Pages from images and back.
#include "imaging/io/hub/IO.h"
#include "imaging/io/streams/StreamHelpers.h"
#include "imaging/io/tiff/TiffHandler.h"
#include "platform/Streams.h"

namespace {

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
    const TIEBitmap& bitmap = image.CheckAttachedBitmap(true);
    std::unique_ptr<QIODevice> file = IEMakeWorkStream(int64_t(bitmap.RowLen()) * bitmap.Height());
    const bool headers = std::exchange(image.StreamHeaders, false);
    const bool written = image.SaveToStream(*file, ioTIFF);
    image.StreamHeaders = headers;
    if (!written) {
        fError = image.Error();
        return false;
    }
    return InsertWrittenPage(std::move(file), pageIndex);
}

bool TIETIFFHandler::InsertPageAsImage(TIEBitmap& bitmap, int pageIndex)
{
    TZidarUdIO image(bitmap);
    return InsertPageAsImage(image, pageIndex);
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
