#include "imaging/codecs/gif/GifAnimation.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/multiframe/MultiFrameWork.h"
#include "imaging/io/registry/DialogFilter.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/settings/IOSettings.h"
#include "imaging/io/tiff/TiffPageWriter.h"
#include "platform/SafeFile.h"
#include "platform/Streams.h"

namespace {

constexpr int ClassicTIFF = 42, BigTIFF = 43;
constexpr int64_t LargestClassicTIFF = int64_t(4'000) << 20;
constexpr int64_t LargestInMemory = 64 << 20;

int64_t SizeOf(const TIEBitmap& bitmap)
{
    return int64_t(bitmap.RowLen()) * bitmap.Height();
}

// Lends a bitmap a copy of its frame's record: what a writer changes in it concerns only the file.
class TRecordForWriting
{
public:
    TRecordForWriting(TIEBitmap& bitmap, const TIOParams& params)
        : fBitmap(bitmap)
        , fOwn(bitmap.Params)
    {
        bitmap.Params = std::make_shared<TIOParams>();
        bitmap.Params->Assign(params);
    }
    ~TRecordForWriting() { fBitmap.Params = fOwn; }

private:
    TIEBitmap& fBitmap;
    std::shared_ptr<TIOParams> fOwn;
};

} // namespace

// Single images can't be told from lists by mistake: a type that holds only one is refused.
int TZidarUdMIO::TypeToSave(const QString& fileName)
{
    if (const int fileType = IEFileTypeOfExtension(fileName))
        return fileType;
    int fileType = IEFileTypeOfExtension(fLastFilename);
    if (!fileType && ParamsCount() > 0)
        fileType = Params(0)->FileType;
    return IEMIOCanSave(fileType) ? fileType : int(ioTIFF);
}

std::vector<int> TZidarUdMIO::FramesToSave(bool selectedOnly) const
{
    if (selectedOnly && fMView)
        return fMView->IOSelectedImages();
    std::vector<int> all(IEMBitmap() ? size_t(IEMBitmap()->Count()) : 0);
    for (size_t i = 0; i < all.size(); ++i)
        all[i] = int(i);
    return all;
}

bool TZidarUdMIO::SaveToFile(const QString& fileName, int fileType, bool selectedOnly)
{
    if (fileName.trimmed().isEmpty())
        return Refuse({});
    if (fileType == ioUnknown)
        fileType = TypeToSave(fileName);
    const TWork work(*this, ietSaving);
    const std::vector<int> frames = FramesToSave(selectedOnly);
    TSafeFile file(fileName);
    if (frames.empty())
        return Refuse(QStringLiteral("There are no images to save."));
    if (!file.Open())
        return Refuse(file.Error());
    return SaveFrames(file.Device(), fileType, frames) && (file.Commit() || Refuse(file.Error()));
}

bool TZidarUdMIO::SaveToFileGIF(const QString& fileName, bool selectedOnly)
{
    return SaveToFile(fileName, ioGIF, selectedOnly);
}

bool TZidarUdMIO::SaveToFileTIFF(const QString& fileName, bool selectedOnly)
{
    return SaveToFile(fileName, ioTIFF, selectedOnly);
}

bool TZidarUdMIO::SaveToStream(QIODevice& stream, int fileType, bool selectedOnly)
{
    if (fileType == ioUnknown)
        fileType = TypeToSave({});
    const TWork work(*this, ietSaving);
    const std::vector<int> frames = FramesToSave(selectedOnly);
    return frames.empty() ? Refuse(QStringLiteral("There are no images to save."))
                          : SaveFrames(stream, fileType, frames);
}

bool TZidarUdMIO::SaveFrames(QIODevice& stream, int fileType, const std::vector<int>& frames)
{
    if (fileType == ioTIFF)
        SaveTIFF(stream, frames);
    else if (fileType == ioGIF)
        SaveGIF(stream, frames);
    else
        Refuse(QStringLiteral("Several images can't be saved together in this format."));
    return !fAborting || Refuse(QStringLiteral("The images could not be written completely."));
}

// Each page is written by itself and then joins the file, so that only one is held at a time.
void TZidarUdMIO::SaveTIFF(QIODevice& stream, const std::vector<int>& frames)
{
    TIEMultiBitmap& images = *IEMBitmap();
    int64_t size = 0;
    for (const int index : frames)
        size += SizeOf(*images.Frame(index).Bitmap);
    const bool isBig = size > LargestClassicTIFF || Params(frames[0])->TIFF_BigTIFF;
    TTIFFPageWriter writer(stream, std::endian::little, isBig ? BigTIFF : ClassicTIFF, SilentProgress());
    const int count = int(frames.size());
    for (int i = 0; i < count && !fAborting; ++i) {
        TIEBitmap& bitmap = *images.Frame(frames[size_t(i)]).Bitmap;
        TIOParams& params = *Params(frames[size_t(i)]);
        params.SetImageIndex(i);
        const TRecordForWriting record(bitmap, params);
        bitmap.Params->TIFF_BigTIFF = false;
        TZidarUdIO page(bitmap);
        page.AutoConvertFormat = AutoConvertFormat;
        page.SetDefaultDitherMethod(DefaultDitherMethod);
        page.OnProgress = [&](int percent) {
            Report(i, count, percent);
            if (fAborting)
                page.Abort();
        };
        std::unique_ptr<QIODevice> file;
        if (SizeOf(bitmap) > LargestInMemory)
            file = std::make_unique<TIETemporaryFileStream>();
        else
            file = std::make_unique<TIEMemoryStream>();
        if (!page.SaveToStream(*file, ioTIFF))
            Refuse(page.Error());
        else if (!file->seek(0) || !writer.AddFile(*file))
            Refuse(writer.Error());
    }
}

void TZidarUdMIO::SaveGIF(QIODevice& stream, const std::vector<int>& frames)
{
    TIEGIFAnimationWriter writer(stream);
    TProgressRec progress = SilentProgress();
    const int count = int(frames.size());
    for (int i = 0; i < count && !fAborting; ++i) {
        TIEBitmap& bitmap = *IEMBitmap()->Frame(frames[size_t(i)]).Bitmap;
        TIOParams& params = *Params(frames[size_t(i)]);
        params.SetImageIndex(i);
        const TRecordForWriting record(bitmap, params);
        if (bitmap.AlphaChannelOpt())
            bitmap.AlphaChannel().SyncFull();
        if (IEIOSettings().AutoSetBitDepth)
            bitmap.Params->UpdateBitDepth(bitmap.PixelFormat(), ioGIF);
        writer.AddFrame(bitmap, *bitmap.Params, progress);
        Report(i + 1, count, 0);
    }
    if (!fAborting)
        writer.Finish(progress);
}
