// Loading, and reading parameters without pixels.
#include "imaging/bitmap/Exception.h"
#include "imaging/io/hub/FormatRules.h"
#include "imaging/io/hub/IOWork.h"
#include "imaging/io/hub/StreamHeader.h"
#include "imaging/io/metadata/TrueXmp.h"
#include "imaging/io/metafile/MetafileImport.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/sources/Archive.h"
#include "imaging/io/sources/Download.h"
#include "imaging/io/streams/DecodingBudget.h"
#include "imaging/io/streams/FileNotes.h"
#include "imaging/io/streams/StreamHelpers.h"
#include "platform/FileToRead.h"
#include "platform/SeekableFile.h"

#include <QBuffer>
#include <QScopeGuard>
#include <QScopedValueRollback>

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
    bool isNumber = false;
    const int index = name.mid(separator + 2).toInt(&isNumber);
    if (!isNumber && IEIsURL(name)) // "http://[::1]/a.png"
        return { name };
    return { name.left(separator), std::max(0, index) };
}

// The file that a name leads to, without frame and entry.
QString FileOf(const QString& name)
{
    return IESplitArchivePath(SplitFrame(name).Path).File;
}

bool IsFastLoaded(int fileType)
{
    return fileType == ioJPEG || fileType == ioPNG;
}

// Nothing of the picture before may show where a damaged file has gaps, nor change how the new one looks.
void ClearForLoad(TIEBitmap& bitmap, int fileType)
{
    bitmap.TakeMeaningOf({});
    if (fileType == ioBMPRAW) // the bitmap tells the size and the format that the file doesn't
        bitmap.RemoveAlphaChannel();
    else
        bitmap.FreeImage();
}

} // namespace

const TIEFileFormatInfo* TZidarUdIO::FormatToRead(int fileType)
{
    const TIEFileFormatInfo* format = IEFileFormats().FindWithVideos(fileType);
    if (format && format->CanRead())
        return format;
    if (format && format->ReadFunction) { // it says why it can't
        QBuffer nothing;
        nothing.open(QIODevice::ReadOnly);
        TIEBitmap noPixels;
        TIOParams params;
        RunCodec([&](TProgressRec& progress) { format->ReadFunction(nothing, noPixels, params, progress, true); });
        return nullptr;
    }
    IEAbortUnreadable(fileType, Progress());
    Refuse();
    return nullptr;
}

bool TZidarUdIO::Open(QFile& file)
{
    Params().FileStamp = {};
    Params().FileId = {};
    if (!IEOpenForReading(file, Progress()))
        return Refuse();
    Params().FileStamp = IEStampOfOpened(file, &Params().FileId);
    return true;
}

bool TZidarUdIO::LoadFromFile(const QString& fileName, bool checkUnknown)
{
    const int byExtension = IEExtensionToFileType(FileOf(fileName));
    if (WantsWorker(true) && StartWorker([=, this] { LoadFromFile(fileName, checkUnknown); }, byExtension))
        return true;
    const TIEIOOperation operation(*this);
    if (IEIsURL(fileName))
        return LoadFromFile(fileName, byExtension);
    if (byExtension && (LoadFromFile(fileName, byExtension) || fStopped || fFailure.Kind == iefkUnread))
        return !fAborting;
    if (!checkUnknown) {
        IEAbortUnreadable(ioUnknown, Progress()); // the reason of an attempt before stands
        return !byExtension && Refuse();
    }
    const int byContent = IEFileTypeOfFile(FileOf(fileName), ieftContent);
    const bool nothingNew = byExtension && (!byContent || byContent == byExtension);
    return !nothingNew && LoadFromFile(fileName, byContent);
}

bool TZidarUdIO::LoadFromFile(const QString& fileName, int fileType)
{
    if (WantsWorker(true)
        && StartWorker([=, this] { LoadFromFile(fileName, fileType); },
            fileType ? fileType : IEFileTypeOfFile(FileOf(fileName), ieftContent)))
        return true;
    const TIEIOOperation operation(*this);
    if (!IEBitmap() && !fView)
        return Progress().Abort(QStringLiteral("There is no bitmap to load into."));
    const TFrameOfFile frame = SplitFrame(fileName);
    if (frame.Index >= 0)
        Params().SetImageIndex(frame.Index);
    if (IEIsURL(frame.Path))
        return LoadFromURL(frame.Path);
    if (FileOf(fileName) != frame.Path)
        return LoadFromFileZIP(frame.Path);
    QFile file(frame.Path); // shown as far as it can be read, also behind a gap
    if (!Open(file))
        return false;
    if (fileType == ioUnknown || (WicFastLoading && IsFastLoaded(fileType)))
        fileType = IEFileTypeOfFile(file, frame.Path, ieftContent);
    const TIEFileNotesScope notes(file, NotesOfFile());
    return Load(file, frame.Path, fileType);
}

bool TZidarUdIO::LoadFromFileAuto(const QString& fileName)
{
    const QString file = FileOf(fileName);
    return LoadFromFile(fileName, IEFileTypeOrVideo(file, IEFileTypeOfFile(file, ieftContentFirst)));
}

bool TZidarUdIO::LoadFromFileFormat(const QString& fileName, int fileType)
{
    if (fileType != ioUnknown)
        return LoadFromFile(fileName, fileType);
    const TIEIOOperation operation(*this);
    return IEAbortUnreadable(fileType, Progress());
}

bool TZidarUdIO::LoadFromStream(QIODevice& stream, int fileType)
{
    if (WantsWorker()
        && StartWorker([=, this, &stream] { LoadFromStream(stream, fileType); },
            fileType || AsyncRunning() ? fileType : DetectFileFormat(stream)))
        return true;
    const TIEIOOperation operation(*this);
    Params().FileStamp = {};
    Params().FileId = {};
    if (fileType == ioUnknown || (WicFastLoading && IsFastLoaded(fileType)))
        fileType = DetectFileFormat(stream);
    QByteArray data;
    const TIEStreamHeaderResult header = IEReadBehindHeader(stream, fileType, data);
    const bool missing = header == iehNone && StreamHeaders && (fileType == ioTIFF || fileType == ioPCX);
    if (header == iehDamaged || missing)
        return Refuse(QStringLiteral("The image data is damaged."), iefkDamaged);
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
    if (bytes.isEmpty())
        return Progress().Abort(QStringLiteral("There is no image data."));
    QBuffer stream(&bytes);
    stream.open(QIODevice::ReadOnly);
    return LoadFromStream(stream, fileType);
}

bool TZidarUdIO::ImportFromFileSVG(const QString& fileName, int width, int height, bool maintainAR)
{
    if (WantsWorker(true) && StartWorker([=, this] { ImportFromFileSVG(fileName, width, height, maintainAR); }, ioSVG))
        return true;
    const TIEIOOperation operation(*this);
    const TIEImportSize size = { width, height, maintainAR };
    const QScopedValueRollback mode(fImportSize, &size);
    return LoadFromFile(fileName, int(ioSVG));
}

bool TZidarUdIO::ImportFromStreamSVG(QIODevice& stream, int width, int height, bool maintainAR)
{
    if (WantsWorker()
        && StartWorker([=, this, &stream] { ImportFromStreamSVG(stream, width, height, maintainAR); }, ioSVG))
        return true;
    const TIEIOOperation operation(*this);
    const TIEImportSize size = { width, height, maintainAR };
    const QScopedValueRollback mode(fImportSize, &size);
    return LoadFromStream(stream, ioSVG);
}

bool TZidarUdIO::LoadJpegFromFileCRW(const QString& fileName)
{
    const TIEIOOperation operation(*this);
    QFile file(fileName);
    if (!Open(file))
        return false;
    TIEBitmap& bitmap = CheckAttachedBitmap(false);
    const TIEIOWork work(*this, ieftBeforeLoad);
    Params().ResetInfo();
    bitmap.FreeImage();
    RunCodec([&](TProgressRec& progress) { IECodecSlotsOf(ioRAW).ReadEmbeddedPicture(file, bitmap, progress); });
    Params().Filename = fileName;
    Params().FileType = ioRAW;
    Update();
    return !fAborting;
}

bool TZidarUdIO::Load(QIODevice& stream, const QString& fileName, int fileType)
{
    const auto end = qScopeGuard([&] { TellIfUnread(stream); });
    if (fileType == ioIEV || fileType == ioALL)
        throw EIEException("DERedu is Unavailable");
    if (fileType == ioZIP)
        return fileName.isEmpty() ? LoadFromStreamZIP(stream) : LoadFromFileZIP(fileName);
    const TIEFileFormatInfo* format = FormatToRead(fileType);
    if (!format)
        return false;
    if (IsViewsOwnFormat(fileType) && !Params().IEN_GetThumbnail)
        return LoadViewsLayers(stream, fileName);
    const TIELayerLoading layers = LayerLoading(fileType);
    if (layers == iellReplace) {
        fView->IOClearLayers();
        CheckAttachedBitmap(false).TakeMeaningOf({});
    }
    const auto read = [&](TIEBitmap& bitmap, TProgressRec& progress) {
        if (layers == iellMerged)
            ReadImage(*format, stream, fileName, bitmap, progress);
        else
            ReadLayers(fileType, stream, layers == iellReplace, progress);
    };
    return LoadPicture(fileName, fileType, stream.size() - stream.pos(), read, layers == iellMerged);
}

bool TZidarUdIO::LoadPicture(const QString& fileName, int fileType, qint64 fileSize,
    const std::function<void(TIEBitmap&, TProgressRec&)>& read, bool isMerged)
{
    TIEBitmap& bitmap = CheckAttachedBitmap(false);
    TIOParams& params = Params();
    const TIEIOWork work(*this, ieftBeforeLoad);
    params.ResetInfo();
    params.ColorMap.clear();
    const TRGB pngBackground =
        std::exchange(params.PNG_Background, TColor2TRGB(Background())); // where the file has none
    params.Filename = fileName;
    params.FileType = fileType;
    if (isMerged)
        ClearForLoad(bitmap, fileType);
    TIEDecodingBudget budget(fileSize);
    RunCodec([&](TProgressRec& progress) {
        progress.Budget = SharedBudget ? SharedBudget : &budget;
        read(bitmap, progress);
    });
    FinishImage(fileType ? fileType : params.FileType);
    if (params.FileType != ioPNG)
        params.PNG_Background = pngBackground;
    Update();
    ResetModified(!isMerged);
    return !fAborting;
}

void TZidarUdIO::ReadImage(const TIEFileFormatInfo& format, QIODevice& stream, const QString& fileName,
    TIEBitmap& bitmap, TProgressRec& progress)
{
    if (format.FileType == ioGIF)
        ReadCachedFrame(stream, fileName, bitmap, progress);
    else if (format.FileType == ioWMF || format.FileType == ioEMF)
        IEReadMetafile(stream, bitmap, Params(), progress, Background());
    else if (fImportSize && format.Slots.Import)
        format.Slots.Import(stream, bitmap, Params(), progress, *fImportSize);
    else
        format.ReadFunction(stream, bitmap, Params(), progress, false);
}

// Also what could be decoded of a damaged file.
void TZidarUdIO::FinishImage(int fileType)
{
    TIOParams& params = Params();
    params.FileType = fileType;
    RunCodec([&](TProgressRec& progress) {
        if (CheckAttachedBitmap(false).IsEmpty()) {
            if (params.ImageCount > 0 && params.ImageIndex >= params.ImageCount)
                IEAbortNoSuchFrame(params.ImageIndex, progress);
            else
                progress.AbortDamaged("it holds no picture");
            return;
        }
        if (const auto background = IECodecSlotsOf(fileType).Background)
            SetBackground(background(params));
        params.UpdateDpi(-1, -1);
        if (AutoAdjustDPI && fileType != ioDICOM) // its samples are measurements
            AdjustDPI();
        params.KeepAsRead();
        const TIEBitmap& picture = CheckAttachedBitmap(false);
        if (std::max(picture.Width(), picture.Height()) >= params.OriginalWidth) // a smaller one is only shown
            IERememberFaces(params, picture);
    });
}

bool TZidarUdIO::ParamsFromFile(const QString& fileName, bool useExtension)
{
    return ParamsFromFile(fileName, useExtension ? IEExtensionToFileType(fileName) : int(ioUnknown));
}

bool TZidarUdIO::ParamsFromFile(const QString& fileName, int fileType)
{
    const TIEIOOperation operation(*this);
    const TFrameOfFile frame = SplitFrame(fileName);
    if (frame.Index >= 0)
        Params().SetImageIndex(frame.Index);
    TIEFileToRead file(frame.Path);
    if (!Open(file)) {
        Params().FileType = ioUnknown;
        return false;
    }
    if (fileType == ioUnknown)
        fileType = IEFileTypeOrVideo(frame.Path, IEFileTypeOfFile(file, frame.Path, ieftContentFirst));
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
    const auto end = qScopeGuard([&] { TellIfUnread(stream); });
    TIOParams& params = Params();
    params.FileType = ioUnknown;
    const TIEFileFormatInfo* format = FormatToRead(fileType);
    if (!format)
        return false;
    params.ResetInfo();
    params.FileType = fileType;
    TIEBitmap noPixels;
    TIEDecodingBudget budget(stream.size() - stream.pos());
    RunCodec([&](TProgressRec& progress) {
        progress.OnProgress = {};
        progress.Budget = &budget;
        format->ReadFunction(stream, noPixels, params, progress, true);
    });
    if (fAborting) {
        params.FileType = ioUnknown;
        return Refuse();
    }
    params.FileType = fileType;
    params.Filename = fileName;
    params.UpdateDpi(-1, -1);
    params.KeepAsRead();
    DoFinishWork(ieftAfterOther);
    return true;
}
