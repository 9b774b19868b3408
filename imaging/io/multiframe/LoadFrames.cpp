#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/io/hub/EqualizeDPI.h"
#include "imaging/io/hub/FormatRules.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/multiframe/FrameSources.h"
#include "imaging/io/multiframe/MultiFrameWork.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/sources/Archive.h"
#include "imaging/io/sources/ContainerReader.h"
#include "imaging/io/sources/Download.h"
#include "imaging/io/streams/DecodingBudget.h"
#include "imaging/io/streams/FileNotes.h"
#include "imaging/io/streams/StreamHelpers.h"
#include "platform/Streams.h"

#include <QFile>
#include <QFileInfo>

namespace {

// Thousands of small frames may share one long text, of which each record has a copy.
double SizeOfTexts(const TIOParams& params)
{
    double size = double(params.XMP_Info.size());
    for (const QStringList& texts : { params.PNG_TextValues, params.PNG_Chunks })
        for (const QString& text : texts)
            size += double(text.size()) * sizeof(QChar);
    return size;
}

} // namespace

// Loads the frames of one file in turn.
struct TZidarUdMIO::TFrameLoader
{
    TZidarUdMIO& IO;
    QIODevice& Stream;
    const int FileType;
    const int Count;
    TIEFrameReader* const Reader; // none: each by itself
    const qint64 Start = Stream.pos();
    TIEDecodingBudget Budget { Stream.size() - Start };
    const bool EnableCMS = IEGlobalSettings().EnableCMS; // for all frames alike

    // What could be decoded; without a bitmap when that is nothing.
    TIEMultiBitmap::TFrame Load(int number)
    {
        TIEMultiBitmap::TFrame frame;
        frame.Bitmap = std::make_unique<TIEBitmap>();
        frame.Params = frame.Bitmap->Params = std::make_shared<TIOParams>();
        frame.Params->SetImageIndex(number);
        frame.Params->NativePixelFormat = IO.NativePixelFormat;
        frame.Params->EnableCMS = EnableCMS;
        frame.Params->SetEnableAdjustOrientation(IO.EnableAdjustOrientation);
        Stream.seek(Start);
        if (Reader)
            LoadInTurn(frame, number);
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
        page.SharedBudget = &Budget;
        page.OnProgress = [&](int percent) {
            IO.Report(number, Count, percent);
            if (IO.fAborting)
                page.Abort();
        };
        if (!page.LoadFromStream(Stream, FileType))
            IO.Refuse(page.Error(), page.Failure().Kind);
        TProgressRec progress = IO.SilentProgress();
        progress.Budget = &Budget;
        std::ignore = IEClaimDecoded(SizeOfTexts(*frame.Params), progress);
    }

    void LoadInTurn(TIEMultiBitmap::TFrame& frame, int number)
    {
        TProgressRec progress = IO.ProgressOfFrame(number, Count);
        progress.Budget = &Budget;
        IERunGuarded(progress, [&] {
            Reader->Read(Stream, *frame.Bitmap, *frame.Params, progress);
            if (frame.Bitmap->IsEmpty())
                progress.AbortDamaged("a frame holds no picture");
            if (progress.Aborted())
                return;
            if (IO.AutoAdjustDPI)
                IEEqualizeDPI(*frame.Bitmap, *frame.Params, IO.FilteredAdjustDPI);
            Reader->CompleteFrame(frame);
        });
    }
};

int TZidarUdMIO::InsertIndex() const
{
    const int selected = fMView ? fMView->IOSelectedImage() : -1;
    return selected >= 0 ? selected + 1 : IEMBitmap()->Count();
}

void TZidarUdMIO::AddFrame(int index, TIEMultiBitmap::TFrame&& frame)
{
    TIEMultiBitmap& frames = *IEMBitmap();
    frames.Insert(index, std::make_unique<TIEBitmap>());
    frames.Frame(index) = std::move(frame);
    if (fMView) {
        fMView->IOFrameInserted(index);
        fMView->IOImageLoaded(index);
    } else if (frames.OnImageLoaded) {
        frames.OnImageLoaded(index);
    }
}

bool TZidarUdMIO::LoadFrames(QIODevice& stream, const QString& fileName, int fileType, TIEContainerReader* container)
{
    const TIEFileFormatInfo* const format = IEFileFormats().FindWithVideos(fileType);
    if (!IEMBitmap())
        return Refuse(QStringLiteral("There is no list to load into."));
    if (!container && (!format || !format->ReadFunction))
        return IEAbortUnreadable(fileType, SilentProgress());
    // The pages of a small PDF file may take more memory in all than it may claim.
    const bool isOnDemand = !container && (LoadsOnDemand || fileType == ioPDF || (fMView && fMView->IOLoadsOnDemand()));
    std::shared_ptr<TIEFrameReader> ownReader;
    if (!container && format->Slots.MakeFrameReader)
        ownReader = format->Slots.MakeFrameReader();
    if (!container)
        container = dynamic_cast<TIEContainerReader*>(ownReader.get());
    const qint64 start = stream.pos();
    TProgressRec opening = SilentProgress();
    const int count = container ? container->Count(stream, opening)
        : format->CountFunction ? format->CountFunction(stream)
                                : 1;
    stream.seek(start);
    if (count < 1)
        return SilentProgress().AbortDamaged("it holds no picture");

    int index = InsertIndex();
    const auto pages = isOnDemand ? TIEPagedFile::Hold(stream, fileType, *this, ownReader) : nullptr;
    const TIEFileNotesScope notes(stream);
    TFrameLoader loader { *this, stream, fileType, count, container ? container : ownReader.get() };
    const auto addOnDemand = [&](int i) {
        TIEMultiBitmap::TFrame frame = pages->Frame(i);
        if (auto* const animation = dynamic_cast<TIEAnimationReader*>(loader.Reader))
            frame.DelayTime = animation->DelayOf(i);
        AddFrame(index++, std::move(frame));
    };
    for (int i = 0; i < count && !fAborting; ++i) {
        if (pages && i > 0) { // the first one tells whether the file can be read at all
            addOnDemand(i);
            continue;
        }
        TIEMultiBitmap::TFrame frame = loader.Load(i);
        const bool isMalformed = fFailure.Kind == iefkDamaged || fFailure.Kind == iefkUnsupported;
        if (KeepsFiles && pages && !pages->IsUntouched() && (isMalformed || !fAborting)) {
            fAborting = false;
            fFailure = {};
            addOnDemand(i); // from the private copy
            continue;
        }
        if (isMalformed && AllowMalformedPages && fileType == ioTIFF) {
            fAborting = false;
            fFailure = {};
        }
        if (fAborting)
            break;
        if (pages && fileType == ioTIFF) { // untouched, it will be saved as it is stored
            addOnDemand(i);
            continue;
        }
        if (fileType != ioZIP) { // entries have a type and a name of their own
            frame.Params->FileType = fileType;
            frame.Params->Filename = fileName;
            if (frame.DelayTime == 0)
                frame.DelayTime = frame.Params->ImageDelayTime();
        }
        frame.Params->SetImageIndex(index);
        AddFrame(index++, std::move(frame));
        Report(i + 1, count, 0);
    }
    IEMBitmap()->Modified = false;
    if (fMView)
        fMView->IOFramesChanged();
    return !fAborting;
}

bool TZidarUdMIO::LoadFromFile(const QString& fileName, int fileType)
{
    if (IEIsURL(fileName))
        return LoadFromURL(fileName);
    if (fileType == ioUnknown)
        fileType = IEFileTypeOfFile(fileName, ieftContent);
    return fileType == ioZIP ? LoadFromFileZIP(fileName) : LoadFile(fileName, fileType, nullptr);
}

bool TZidarUdMIO::LoadFile(const QString& fileName, int fileType, TIEContainerReader* container)
{
    QFile file(fileName);
    const TWork work(*this, ietLoading);
    if (!IEOpenForReading(file, SilentProgress()))
        return false;
    fLastFilename = fileName;
    if (TIEMultiBitmap* frames = IEMBitmap())
        frames->Filename = fileName;
    return LoadFrames(file, fileName, fileType, container);
}

bool TZidarUdMIO::LoadFromFile(const QString& fileName, bool checkUnknown)
{
    if (IEIsURL(fileName))
        return LoadFromURL(fileName);
    const int byExtension = IEExtensionToFileType(IESplitArchivePath(fileName).File);
    if (byExtension && LoadFromFile(fileName, byExtension))
        return true;
    const int byContent = checkUnknown ? IEFileTypeOfFile(fileName, ieftContentFirst) : int(ioUnknown);
    if (byContent && byContent != byExtension)
        return LoadFromFile(fileName, byContent);
    if (byExtension)
        return false;
    const TWork work(*this, ietLoading);
    return IEAbortUnreadable(ioUnknown, SilentProgress());
}

bool TZidarUdMIO::LoadFromFileAuto(const QString& fileName)
{
    return LoadFromFile(fileName, IEFileTypeOrVideo(fileName, IEFileTypeOfFile(fileName, ieftContentFirst)));
}

bool TZidarUdMIO::LoadOneOfFiles(const QString& fileName, bool autoDetect, bool loadWhenViewed)
{
    if (!fMView)
        return autoDetect ? LoadFromFileAuto(fileName) : LoadFromFile(fileName, false);
    const int before = IEMBitmap()->Count();
    const bool onlyNoted = loadWhenViewed && !autoDetect;
    const int index = onlyNoted ? before : InsertIndex();
    if (onlyNoted)
        AddFrame(index, IEFrameOfFile(fileName, AutoAdjustDPI, EnableAdjustOrientation));
    const bool isLoaded = onlyNoted || (autoDetect ? LoadFromFileAuto(fileName) : LoadFromFile(fileName, false));
    if (IEMBitmap()->Count() > before)
        fMView->IOSetBottomText(index, QFileInfo(fileName).fileName());
    return isLoaded;
}

bool TZidarUdMIO::LoadFromFiles(const QStringList& fileNames, bool autoDetect, bool loadWhenViewed)
{
    const TWork work(*this, ietLoading);
    TIEFailure first;
    for (int i = 0; i < fileNames.size() && !fAborting; ++i) {
        if (!LoadOneOfFiles(fileNames[i], autoDetect, loadWhenViewed) && fFailure.Kind != iefkNone) {
            if (first.Kind == iefkNone)
                first = fFailure;
            fAborting = false; // a stop ends the work, a failure doesn't
        }
        Report(i, int(fileNames.size()), 0);
    }
    fFailure = first;
    if (first.Kind != iefkNone || fileNames.isEmpty())
        fAborting = true;
    return !fAborting;
}

bool TZidarUdMIO::LoadFromStream(QIODevice& stream, int fileType)
{
    const TWork work(*this, ietLoading);
    return LoadFrames(stream, {}, fileType == ioUnknown ? DetectFileFormat(stream) : fileType);
}

bool TZidarUdMIO::LoadFromBuffer(QByteArrayView buffer, int fileType)
{
    TIEBlockStream stream(buffer);
    return LoadFromStream(stream, fileType);
}
