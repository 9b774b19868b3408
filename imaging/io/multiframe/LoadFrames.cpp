#include "imaging/codecs/gif/GifReader.h"
#include "imaging/io/hub/EqualizeDPI.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/multiframe/MultiFrameWork.h"
#include "imaging/io/registry/FileFormats.h"
#include "platform/Streams.h"

#include <QFile>

// Loads the frames of one file in turn.
struct TZidarUdMIO::TFrameLoader
{
    TZidarUdMIO& IO;
    QIODevice& Stream;
    const int FileType;
    const int Count;
    const qint64 Start = Stream.pos();
    TIEGIFReader Animation = {};
    TIEPixelFormat HighestFormat = ieNull; // of the frames so far
    int LastDelay = 100; // milliseconds

    // What could be decoded; without a bitmap when that is nothing.
    TIEMultiBitmap::TFrame Load(int number)
    {
        TIEMultiBitmap::TFrame frame;
        frame.Bitmap = std::make_unique<TIEBitmap>();
        frame.Params = frame.Bitmap->Params = std::make_shared<TIOParams>();
        frame.Params->SetImageIndex(number);
        frame.Params->NativePixelFormat = IO.NativePixelFormat;
        Stream.seek(Start);
        if (FileType == ioGIF)
            LoadPicture(frame);
        else
            LoadPage(frame, number);
        return frame;
    }

private:
    void LoadPage(TIEMultiBitmap::TFrame& frame, int number)
    {
        TZidarUdIO page(*frame.Bitmap);
        page.AutoAdjustDPI = IO.AutoAdjustDPI;
        page.FilteredAdjustDPI = IO.FilteredAdjustDPI;
        page.OnProgress = [&](int percent) {
            IO.Report(number, Count, percent);
            if (IO.fAborting)
                page.Abort();
        };
        const bool loaded = page.LoadFromStream(Stream, FileType);
        const bool isUnknown = FileType == ioTIFF && frame.Params->TIFF_Compression == ioTIFF_UNKNOWN;
        if (!loaded || isUnknown)
            IO.Refuse(loaded ? QStringLiteral("The image has an unknown compression.") : page.Error());
    }

    // The picture that a player shows at that moment, which covers the whole screen.
    void LoadPicture(TIEMultiBitmap::TFrame& frame)
    {
        TIEBitmap& bitmap = *frame.Bitmap;
        TIOParams& params = *frame.Params;
        TProgressRec progress = IO.SilentProgress();
        Animation.Read(Stream, bitmap, params, progress);
        if (bitmap.IsEmpty() || progress.Aborted()) {
            IO.Refuse(QStringLiteral("The image is damaged."));
            return;
        }
        if (IO.AutoAdjustDPI)
            IEEqualizeDPI(bitmap, params, IO.FilteredAdjustDPI);
        if (params.GIF_DelayTime > 0)
            LastDelay = params.GIF_DelayTime * 10;
        frame.DelayTime = LastDelay;
        frame.Background = TRGB2TColor(params.GIF_Background);
        if (Count < 2)
            return;
        params.GIF_Action = ioGIF_DrawBackground;
        params.GIF_XPos = params.GIF_YPos = 0;
        HighestFormat = std::max(HighestFormat, bitmap.PixelFormat());
        if (bitmap.PixelFormat() != HighestFormat)
            bitmap.SetPixelFormat(HighestFormat);
    }
};

void TZidarUdMIO::AddFrame(int index, TIEMultiBitmap::TFrame&& frame)
{
    TIEMultiBitmap& frames = *IEMBitmap();
    frames.Insert(index, std::make_unique<TIEBitmap>());
    frames.Frame(index) = std::move(frame);
    if (fMView)
        fMView->IOFrameInserted(index);
}

bool TZidarUdMIO::LoadFrames(QIODevice& stream, const QString& fileName, int fileType)
{
    const TWork work(*this, ietLoading);
    const TIEFileFormatInfo* const format = IEFileFormatInfoOf(fileType);
    if (!IEMBitmap())
        return Refuse({});
    if (!format || !format->ReadFunction)
        return Refuse(fileType ? QStringLiteral("This image format can't be read.")
                               : QStringLiteral("This is not a known image format."));
    const qint64 start = stream.pos();
    const int count = format->CountFunction ? format->CountFunction(stream) : 1;
    stream.seek(start);
    if (count < 1)
        return Refuse(QStringLiteral("The image is damaged."));

    const int selected = fMView ? fMView->IOSelectedImage() : -1;
    int index = selected >= 0 ? selected + 1 : IEMBitmap()->Count();
    TFrameLoader loader { *this, stream, fileType, count };
    for (int i = 0; i < count && !fAborting; ++i) {
        TIEMultiBitmap::TFrame frame = loader.Load(i);
        if (fAborting && AllowMalformedPages && fileType == ioTIFF)
            fAborting = false;
        if (fAborting)
            break;
        frame.Params->FileType = fileType;
        frame.Params->Filename = fileName;
        frame.Params->SetImageIndex(index);
        AddFrame(index++, std::move(frame));
        Report(i + 1, count, 0);
    }
    if (fMView)
        fMView->IOFramesChanged();
    return !fAborting;
}

bool TZidarUdMIO::LoadFromFile(const QString& fileName, int fileType)
{
    QFile file(fileName);
    if (fileName.isEmpty() || !file.open(QIODevice::ReadOnly)) {
        const TWork work(*this, ietLoading);
        return Refuse(file.errorString());
    }
    if (fileType == ioUnknown)
        fileType = DetectFileFormat(file);
    fLastFilename = fileName;
    return LoadFrames(file, fileName, fileType);
}

bool TZidarUdMIO::LoadFromFile(const QString& fileName, bool checkUnknown)
{
    const int byExtension = IEFileTypeOfExtension(fileName);
    if (byExtension && LoadFromFile(fileName, byExtension))
        return true;
    const int byContent = checkUnknown ? IEFileTypeOfFile(fileName, ieftContentFirst) : int(ioUnknown);
    if (byContent && byContent != byExtension)
        return LoadFromFile(fileName, byContent);
    return byExtension ? false : Refuse(QStringLiteral("This is not a known image format."));
}

bool TZidarUdMIO::LoadFromFileAuto(const QString& fileName)
{
    return LoadFromFile(fileName, IEFileTypeOfFile(fileName, ieftContentFirst));
}

bool TZidarUdMIO::LoadFromFileGIF(const QString& fileName)
{
    return LoadFromFile(fileName, int(ioGIF));
}

bool TZidarUdMIO::LoadFromFileTIFF(const QString& fileName)
{
    return LoadFromFile(fileName, int(ioTIFF));
}

bool TZidarUdMIO::LoadFromFiles(const QStringList& fileNames, bool autoDetect)
{
    QString firstError;
    bool areAllLoaded = !fileNames.isEmpty();
    for (const QString& fileName : fileNames) {
        if (autoDetect ? LoadFromFileAuto(fileName) : LoadFromFile(fileName, false))
            continue;
        if (areAllLoaded)
            firstError = fError;
        areAllLoaded = false;
    }
    fError = firstError;
    fAborting = !areAllLoaded;
    return areAllLoaded;
}

bool TZidarUdMIO::LoadFromStream(QIODevice& stream, int fileType)
{
    return LoadFrames(stream, {}, fileType == ioUnknown ? DetectFileFormat(stream) : fileType);
}

bool TZidarUdMIO::LoadFromBuffer(QByteArrayView buffer, int fileType)
{
    TIEBlockStream stream(buffer);
    return LoadFromStream(stream, fileType);
}
