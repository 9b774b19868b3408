// Loading, and reading parameters without pixels.
#include "imaging/codecs/cameraraw/CrwFile.h"
#include "imaging/io/hub/FormatRules.h"
#include "imaging/io/hub/IOWork.h"
#include "imaging/io/hub/StreamHeader.h"
#include "imaging/io/registry/FileFormats.h"

#include <QBuffer>
#include <QFile>

namespace {

struct TFrameOfFile
{
    QString Path;
    int Index = -1; // -1: the caller's choice stands
};

// "name::3" is frame 3 of "name", unless that is the whole name of a file.
TFrameOfFile SplitFrame(const QString& name)
{
    const auto separator = name.lastIndexOf(u"::");
    if (separator < 0 || QFile::exists(name))
        return { name };
    return { name.left(separator), std::max(0, name.mid(separator + 2).toInt()) };
}

// Only what is a file: reading from a pipe could wait forever.
bool OpenImage(QFile& file, QString& error)
{
    const bool isFile = QFileInfo(file).isFile();
    if (isFile && file.open(QIODevice::ReadOnly))
        return true;
    error = isFile ? file.errorString() : QStringLiteral("There is no file of this name.");
    return false;
}

} // namespace

bool TZidarUdIO::Refuse(const QString& error)
{
    fAborting = true;
    if (fError.isEmpty())
        fError = error;
    DoFinishWork(ieftAborted);
    return false;
}

// Bad content and a codec that fails by an exception end alike.
bool TZidarUdIO::RunCodec(const std::function<void(TProgressRec&)>& codec)
{
    try {
        TProgressRec progress = Progress();
        codec(progress);
    } catch (const std::bad_alloc&) {
        fError = QStringLiteral("There is not enough memory for this image.");
        fAborting = true;
    } catch (const std::exception& error) {
        fError = QString::fromUtf8(error.what());
        fAborting = true;
    }
    return !fAborting;
}

bool TZidarUdIO::LoadFromFile(const QString& fileName, bool checkUnknown)
{
    const TIEIOOperation operation(*this);
    const int byExtension = IEFileTypeOfExtension(SplitFrame(fileName).Path);
    if (byExtension && (LoadFromFile(fileName, byExtension) || fStopped))
        return !fAborting;
    if (!checkUnknown)
        return byExtension ? false : Refuse(QStringLiteral("This is not a known image format."));
    const int byContent = IEFileTypeOfFile(SplitFrame(fileName).Path, ieftContent);
    const bool nothingNew = byExtension && (!byContent || byContent == byExtension);
    return !nothingNew && LoadFromFile(fileName, byContent);
}

bool TZidarUdIO::LoadFromFile(const QString& fileName, int fileType)
{
    const TIEIOOperation operation(*this);
    if (!IEBitmap() && !fView)
        return false;
    const TFrameOfFile frame = SplitFrame(fileName);
    if (frame.Index >= 0)
        Params().SetImageIndex(frame.Index);
    QFile file(frame.Path);
    QString error;
    if (!OpenImage(file, error))
        return Refuse(error);
    if (fileType == ioUnknown)
        fileType = IEFileTypeOfFile(file, frame.Path, ieftContent);
    return Load(file, frame.Path, fileType);
}

bool TZidarUdIO::LoadFromFileAuto(const QString& fileName)
{
    const TIEIOOperation operation(*this);
    return LoadFromFile(fileName, IEFileTypeOfFile(SplitFrame(fileName).Path, ieftContentFirst));
}

bool TZidarUdIO::LoadFromFileFormat(const QString& fileName, int fileType)
{
    const TIEIOOperation operation(*this);
    if (fileType == ioUnknown) {
        fAborting = true;
        return false;
    }
    return LoadFromFile(fileName, fileType);
}

bool TZidarUdIO::LoadFromStream(QIODevice& stream, int fileType)
{
    const TIEIOOperation operation(*this);
    if (fileType == ioUnknown)
        fileType = DetectFileFormat(stream);
    QByteArray data;
    const TIEStreamHeaderResult header = IEReadBehindHeader(stream, fileType, data);
    const bool missing = header == iehNone && StreamHeaders && (fileType == ioTIFF || fileType == ioPCX);
    if (header == iehDamaged || missing)
        return Refuse(QStringLiteral("The image data is damaged."));
    if (header == iehNone)
        return Load(stream, {}, fileType);
    QBuffer behindHeader(&data);
    behindHeader.open(QIODevice::ReadOnly);
    return Load(behindHeader, {}, fileType);
}

bool TZidarUdIO::LoadFromBuffer(QByteArrayView buffer, int fileType)
{
    const TIEIOOperation operation(*this);
    QByteArray bytes = QByteArray::fromRawData(buffer.data(), buffer.size());
    if (bytes.isEmpty()) {
        fAborting = true;
        return false;
    }
    QBuffer stream(&bytes);
    stream.open(QIODevice::ReadOnly);
    return LoadFromStream(stream, fileType);
}

bool TZidarUdIO::LoadJpegFromFileCRW(const QString& fileName)
{
    const TIEIOOperation operation(*this);
    QFile file(fileName);
    QString error;
    if (!OpenImage(file, error))
        return Refuse(error);
    TIEBitmap& bitmap = CheckAttachedBitmap(false);
    const TIEIOWork work(*this, ieftBeforeLoad);
    Params().ResetInfo();
    bitmap.FreeImage();
    ExtractJpegFromCRW(bitmap, file);
    Params().Filename = fileName;
    Params().FileType = ioRAW;
    fAborting = bitmap.IsEmpty();
    Update();
    return !fAborting;
}

bool TZidarUdIO::Load(QIODevice& stream, const QString& fileName, int fileType)
{
    const TIEFileFormatInfo* format = IEFileFormatInfoOf(fileType);
    if (!format || !format->ReadFunction)
        return Refuse(fileType ? QStringLiteral("This image format can't be read.")
                               : QStringLiteral("This is not a known image format."));
    const bool loadsLayers = LoadsLayers(fileType);
    const bool addsLayers = loadsLayers && !Params().PSD_ReplaceLayers && !CheckAttachedBitmap(false).IsEmpty();
    if (loadsLayers && !addsLayers)
        fView->IOClearLayers();
    TIEBitmap& bitmap = CheckAttachedBitmap(false);
    TIOParams& params = Params();

    const TIEIOWork work(*this, ieftBeforeLoad);
    params.ResetInfo();
    params.Filename = fileName;
    params.FileType = fileType;
    // Nothing of the picture before may show where a damaged file has gaps, nor change how the new one looks.
    if (!addsLayers) {
        bitmap.FreeImage();
        bitmap.ColorProfile.reset();
    }
    if (fileType == ioPNG)
        params.PNG_Background = TColor2TRGB(Background()); // stays where the file has none
    RunCodec([&](TProgressRec& progress) {
        if (fileType == ioGIF)
            ReadGIF(stream, fileName, bitmap, progress);
        else if (loadsLayers)
            ReadLayers(stream, !addsLayers, progress);
        else
            format->ReadFunction(stream, bitmap, params, progress, false);
    });
    if (bitmap.IsEmpty())
        fAborting = true;
    else
        RunCodec([&](TProgressRec&) {
            if (const auto background = IEFormatRulesOf(fileType).Background)
                SetBackground(background(params));
            params.UpdateDpi(-1, -1);
            if (AutoAdjustDPI)
                AdjustDPI();
        });
    params.FileType = fileType;
    Update();
    ResetModified(false);
    if (fAborting && fError.isEmpty() && !fStopped)
        fError = QStringLiteral("The image is damaged.");
    return !fAborting;
}

bool TZidarUdIO::ParamsFromFile(const QString& fileName, bool useExtension)
{
    return ParamsFromFile(fileName, useExtension ? IEFileTypeOfExtension(fileName) : int(ioUnknown));
}

bool TZidarUdIO::ParamsFromFile(const QString& fileName, int fileType)
{
    const TIEIOOperation operation(*this);
    const TFrameOfFile frame = SplitFrame(fileName);
    if (frame.Index >= 0)
        Params().SetImageIndex(frame.Index);
    QFile file(frame.Path);
    QString error;
    if (!OpenImage(file, error)) {
        Params().FileType = ioUnknown;
        return Refuse(error);
    }
    if (fileType == ioUnknown)
        fileType = IEFileTypeOfFile(file, frame.Path, ieftContentFirst);
    return ReadParams(file, frame.Path, fileType);
}

bool TZidarUdIO::ParamsFromStream(QIODevice& stream, int fileType)
{
    const TIEIOOperation operation(*this);
    return ReadParams(stream, {}, fileType ? fileType : DetectFileFormat(stream));
}

bool TZidarUdIO::ParamsFromBuffer(QByteArrayView buffer, int fileType)
{
    const TIEIOOperation operation(*this);
    QByteArray bytes = QByteArray::fromRawData(buffer.data(), buffer.size());
    QBuffer stream(&bytes);
    stream.open(QIODevice::ReadOnly);
    return ParamsFromStream(stream, fileType);
}

bool TZidarUdIO::ReadParams(QIODevice& stream, const QString& fileName, int fileType)
{
    TIOParams& params = Params();
    params.FileType = ioUnknown;
    const TIEFileFormatInfo* format = IEFileFormatInfoOf(fileType);
    if (!format || !format->ReadFunction)
        return Refuse(fileType ? QStringLiteral("This image format can't be read.")
                               : QStringLiteral("This is not a known image format."));
    params.ResetInfo();
    params.FileType = fileType;
    TIEBitmap noPixels;
    RunCodec([&](TProgressRec& progress) {
        progress.OnProgress = {};
        format->ReadFunction(stream, noPixels, params, progress, true);
    });
    if (fAborting) {
        params.FileType = ioUnknown;
        return false;
    }
    params.FileType = fileType;
    params.Filename = fileName;
    params.UpdateDpi(-1, -1);
    DoFinishWork(ieftAfterOther);
    return true;
}
