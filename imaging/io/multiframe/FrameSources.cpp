#include "imaging/io/multiframe/FrameSources.h"

#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/io/hub/EqualizeDPI.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/metadata/MetadataBlocks.h"
#include "imaging/io/metadata/TrueXmp.h"
#include "imaging/io/multiframe/MultiFrameIO.h"
#include "imaging/io/params/Resolution.h"
#include "imaging/io/streams/DecodingBudget.h"

namespace {

TIEMultiBitmap::TFrame FrameOf(std::shared_ptr<const TIEFrameSource> source, const QString& name)
{
    TIEMultiBitmap::TFrame frame;
    frame.Bitmap = std::make_unique<TIEBitmap>();
    frame.Name = name;
    frame.Source = std::move(source);
    return frame;
}

// A hub that fills the bitmap and a new record, and stops with `progress`.
struct TFrameHub : TZidarUdIO
{
    TFrameHub(TIEBitmap& bitmap, const TProgressRec& progress)
        : TZidarUdIO(bitmap)
    {
        bitmap.Params = std::make_shared<TIOParams>();
        OnProgress = [this, &progress](int) {
            if (progress.Aborted())
                Abort();
        };
    }
};

// Also of one that will be turned or stretched when it is decoded.
QSize SizeOf(const TIOParams& record, bool adjustsDPI)
{
    QSize size(record.Width, record.Height), resolution(record.DpiX, record.DpiY);
    if (IEWillTurnSideways(record)) {
        size.transpose();
        resolution.transpose();
    }
    return adjustsDPI && IEHasOblongPixels(record) ? IEEqualizedSize(size, resolution) : size;
}

class TWholeFile : public TIEFrameSource
{
public:
    TWholeFile(const QString& name, bool autoAdjustDPI, bool enableAdjustOrientation)
        : fName(name)
        , fAutoAdjustDPI(autoAdjustDPI)
        , fEnableAdjustOrientation(enableAdjustOrientation)
    { }

    void Read(TIEBitmap& bitmap, TProgressRec& progress, QSize enough) const override
    {
        TFrameHub io(bitmap, progress);
        io.AutoAdjustDPI = fAutoAdjustDPI;
        io.Params().SetEnableAdjustOrientation(fEnableAdjustOrientation);
        if (!enough.isEmpty())
            io.Params().OptimizeLoadingParams(enough.width(), enough.height(), false);
        if (!io.LoadFromFile(fName))
            progress.Abort(io.Error(), io.Failure().Kind);
    }

    std::shared_ptr<TIOParams> ReadRecord() const override
    {
        TIEBitmap none;
        const TProgressRec unwatched;
        TFrameHub io(none, unwatched);
        io.Params().SetEnableAdjustOrientation(fEnableAdjustOrientation);
        io.ParamsFromFile(fName);
        IEExpectFinishedColors(*none.Params);
        return none.Params;
    }

    QSize ReadSize() const override { return SizeOf(*ReadRecord(), fAutoAdjustDPI); }

private:
    const QString fName;
    const bool fAutoAdjustDPI, fEnableAdjustOrientation;
};

} // namespace

TIEMultiBitmap::TFrame IEFrameOfFile(const QString& fileName, bool autoAdjustDPI, bool enableAdjustOrientation)
{
    return FrameOf(std::make_shared<TWholeFile>(fileName, autoAdjustDPI, enableAdjustOrientation), fileName);
}

class TIEPagedFile::TPage : public TIEFrameSource
{
public:
    TPage(std::shared_ptr<const TIEPagedFile> file, int number)
        : fOf(std::move(file))
        , fNumber(number)
    { }

    void Read(TIEBitmap& bitmap, TProgressRec& progress, QSize enough) const override
    {
        Load(bitmap, progress, false, enough);
    }

    std::shared_ptr<TIOParams> ReadRecord() const override
    {
        if (fOf->fAutoAdjustDPI) // which changes a page's size after it is decoded
            return RecordBy(false);
        const std::shared_ptr<TIOParams> record = RecordBy(true);
        return IENamesFaces(*record) ? RecordBy(false) : record;
    }

    QSize ReadSize() const override { return SizeOf(*RecordBy(true), fOf->fAutoAdjustDPI); }

    std::optional<TIETIFFStoredPage> Stored() const
    {
        if (fOf->fFileType != ioTIFF)
            return {};
        const std::shared_ptr<QFile> copy = fOf->fCopy ? fOf->fCopy->File(true) : nullptr;
        if (!copy && !fOf->IsUntouched())
            return {};
        return TIETIFFStoredPage { copy ? IEPathOfOpenFile(*copy) : fOf->fPath, fNumber };
    }

private:
    std::shared_ptr<TIOParams> RecordBy(bool paramsOnly) const
    {
        TIEBitmap bitmap;
        Load(bitmap, {}, paramsOnly);
        if (paramsOnly)
            IEExpectFinishedColors(*bitmap.Params);
        return bitmap.Params;
    }

    void Load(TIEBitmap& bitmap, const TProgressRec& progress, bool paramsOnly, QSize enough = {},
        bool waitsForCopy = false) const
    {
        TFrameHub io(bitmap, progress);
        io.AutoAdjustDPI = fOf->fAutoAdjustDPI;
        io.FilteredAdjustDPI = fOf->fFilteredAdjustDPI;
        io.Params().NativePixelFormat = fOf->fNativePixelFormat;
        io.Params().EnableCMS = fOf->fEnableCMS;
        io.Params().SetEnableAdjustOrientation(fOf->fEnableAdjustOrientation);
        io.Params().SetImageIndex(fNumber);
        io.Params().LoadToWidth = enough.width(); // of what is drawn; pixels come as they are stored
        io.Params().LoadToHeight = enough.height();
        const std::shared_ptr<QFile> copy = fOf->fCopy ? fOf->fCopy->File(waitsForCopy) : nullptr;
        QFile file(copy ? IEPathOfOpenFile(*copy) : fOf->fPath);
        const auto isSound = [&] { return copy || IEStateOfOpenFile(file) == fOf->fState; };
        const auto readCopy = [&] {
            if (fOf->fCopy && !waitsForCopy)
                Load(bitmap, progress, paramsOnly, enough, true);
            else
                progress.Abort(QStringLiteral("The file has been changed since it was opened."));
        };
        if (!file.open(QIODevice::ReadOnly) || !isSound())
            return readCopy();
        const TIEFileNotesScope notes(file, fOf->fNotes);
        const auto readOn = [&](TProgressRec& work) {
            const TIEBudgetScope budget(file, work);
            if (fOf->fFilm) {
                const std::lock_guard lock(fOf->fFilmMutex);
                fOf->fFilm->Read(file, paramsOnly ? nullptr : &bitmap, io.Params(), work);
            } else if (paramsOnly) {
                fOf->fAnimation->ReadRecord(file, io.Params(), work);
            } else {
                fOf->fAnimation->Read(file, fNumber, bitmap, io.Params(), work);
            }
        };
        const bool isRead = fOf->fFilm || fOf->fAnimation ? io.RunWork(ieftBeforeLoad, readOn)
            : paramsOnly                                  ? io.ParamsFromStream(file, fOf->fFileType)
                                                          : io.LoadFromStream(file, fOf->fFileType);
        if (!isSound()) // another program wrote while it was read
            return readCopy();
        io.Params().FileType = fOf->fFileType;
        io.Params().Filename = fOf->fName;
        const bool isMalformed = io.Failure().Kind == iefkDamaged || io.Failure().Kind == iefkUnsupported;
        if (!isRead && !(isMalformed && fOf->fAllowMalformedPages))
            progress.Abort(io.Error(), io.Failure().Kind);
    }

    const std::shared_ptr<const TIEPagedFile> fOf;
    const int fNumber;
};

std::optional<TIETIFFStoredPage> IEStoredPage(const TIEFrameSource* source)
{
    const auto* const page = dynamic_cast<const TIEPagedFile::TPage*>(source);
    return page ? page->Stored() : std::nullopt;
}

std::shared_ptr<TIEPagedFile> TIEPagedFile::Hold(
    QIODevice& stream, int fileType, const TZidarUdMIO& hub, const std::shared_ptr<TIEFrameReader>& reader)
{
    auto* const file = qobject_cast<QFile*>(&stream);
    if (!file || file->pos() != 0)
        return nullptr;
    auto held = std::make_shared<TIEPagedFile>();
    held->fAnimation = TIEHeldAnimation::Hold(*file, fileType);
    held->fFilm = std::dynamic_pointer_cast<TIEVideoSource>(reader);
    if (!held->fAnimation && !held->fFilm && fileType != ioTIFF && fileType != ioDCX && fileType != ioPDF)
        return nullptr;
    held->fFile.setFileName(IEPathOfOpenFile(*file));
    if (!held->fFile.open(QIODevice::ReadOnly))
        return nullptr;
    held->fName = file->fileName();
    held->fPath = IEPathOfOpenFile(held->fFile);
    held->fState = IEStateOfOpenFile(held->fFile);
    held->fFileType = fileType;
    held->fAutoAdjustDPI = hub.AutoAdjustDPI;
    held->fFilteredAdjustDPI = hub.FilteredAdjustDPI;
    held->fNativePixelFormat = hub.NativePixelFormat;
    held->fEnableAdjustOrientation = hub.EnableAdjustOrientation;
    held->fAllowMalformedPages = hub.AllowMalformedPages && fileType == ioTIFF;
    held->fEnableCMS = IEGlobalSettings().EnableCMS;
    if (hub.KeepsFiles && !held->fFilm) // which is large, and written once
        held->fCopy = std::make_unique<TIEPrivateCopy>(*file);
    return held;
}

TIEMultiBitmap::TFrame TIEPagedFile::Frame(int page) const
{
    TIEMultiBitmap::TFrame frame = FrameOf(std::make_shared<TPage>(shared_from_this(), page), fName);
    if (fFilm)
        frame.DelayTime = fFilm->Delay();
    return frame;
}
