#include "suite/picture/PictureView.h"

#include "controls/commands/Messages.h"
#include "controls/commands/MovedFiles.h"
#include "controls/commands/Spoken.h"
#include "controls/widgets/ColorButton.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/libjpeg/JpegWarnings.h"
#include "imaging/processing/geometry/Orientation.h"
#include "imaging/processing/geometry/Rotate.h"
#include "platform/Stopped.h"
#include "platform/Volumes.h"
#include "suite/picture/FileLook.h"
#include "suite/picture/PictureTexts.h"
#include "suite/picture/ZoomCommands.h"

#include <QElapsedTimer>
#include <QFileInfo>
#include <QPainter>

namespace {

QElapsedTimer StartedClock()
{
    QElapsedTimer clock;
    clock.start();
    return clock;
}

} // namespace

int TPictureView::Moment = 500;

TPictureView::TPictureView(const TPictureOptions& options, QWidget* parent)
    : TZidarUdView(parent)
    , fOptions(options)
    , fZoom(new TZoomCommands(*this, options))
{
    setObjectName("Image1");
    options.Watch(this, [this] { fOptions.ApplyTo(*this); });
    options.JpegScale.Watch(this, [this] {
        fWish.JpegScale = TIOJPEGScale(fOptions.JpegScale.Value());
        ReadAgain();
    });
    options.RotatebyEXIFOrientation.Watch(this, [this] {
        fWish.Upright = fOptions.RotatebyEXIFOrientation;
        ReadAgain();
    });
    options.AutoFitSmallImages.Watch(this, [this] {
        if (IsFitted())
            FitPicture();
    });
    connect(&fWatch, &TFolderWatch::Changed, this, &TPictureView::FollowFile);
    connect(&fWatch, &TFolderWatch::Gone, this, [this] { fWatched.clear(); });
    connect(this, &TZidarUdView::DrawBackBuffer, this, &TPictureView::PaintNote);
    connect(&MovedFiles(), &TMovedFiles::Moved, this, &TPictureView::FollowMoves);
    connect(this, &TPictureView::PictureChanged, this, &TPictureView::TellReaders);
    TellReaders();
    fReading.OnProgress = [this](int percent, const QString&) { // of turning; how far a file is read, nobody knows
        if (!IsLoading())
            return;
        fNote = tr("Turning… %1 %").arg(percent);
        viewport()->update();
    };
    fAsksVolume.setInterval(1000);
    connect(&fAsksVolume, &QTimer::timeout, this, &TPictureView::GiveUpWithVolume);
}

// ---- Loading

bool TPictureView::Load(TPictureWish wish)
{
    const THourglass hourglass;
    const TIEPaintLock lock(*this);
    if (!VolumeAnswers(wish.Path)) {
        ShowNothing(NoAnswerText(wish.Path));
        return false;
    }
    fWhenLoaded.clear();
    fIsLoading = wish.Path != fWish.Path || IsEmpty();
    if (wish.Path == fWish.Path) {
        wish.Upright |= fWish.Upright;
        wish.Quarters = fWish.Quarters;
        wish.Frame = fWish.Frame;
    }
    fWish = wish;
    WatchFolder();
    Read();
    return !IsLoading() && fError.isEmpty();
}

void TPictureView::ReadAgain()
{
    if (!Path().isEmpty())
        Read();
}

// A picture that is read again stays in sight until then, as sharp, and keeps its zoom and place.
void TPictureView::Read()
{
    const TFileStamp before = std::exchange(fStamp, IEStampOfFile(Path()));
    if (fWish.Quarters != 0 && fStamp != before && IsOtherLook(fLook, LookOfFile(Path())))
        fWish.Quarters = 0;
    const TFileId named = IEIdOfFile(Path());
    if (IsLoading())
        fId = named;
    const auto show = [this, named, clock = StartedClock()](const std::shared_ptr<TPictureLoader::TPicture>& picture) {
        const TIOParams& read = PictureLoader().RecordOf(*picture);
        fStamp = read.FileStamp;
        fId = read.FileId.Exists() && !named.IsLink ? read.FileId : named;
        const TIEPaintLock lock(*this);
        const bool isNew = std::exchange(fIsLoading, false) || IsEmpty();
        fAsksVolume.stop();
        fNote.clear();
        fError.clear();
        if (!PictureLoader().Show(*this, picture))
            fError = PictureLoader().Error().isEmpty() ? tr("The image can't be read.") : PictureLoader().Error();
        else if (IO().Params().FileType == ioJPEG && IEJpegPixelsAreMissing(IO().Params().JPEG_WarningCode))
            fNote = tr("The image is damaged: a part of it is missing.");
        if (isNew)
            FitPicture();
        else
            fZoom->FollowView();
        Changed(clock);
        if (fStamp.Size >= 0 && !fStamp.IsOfSameFile(IEStampOfFile(Path()))) // another one has got the name meanwhile
            QMetaObject::invokeMethod(this, &TPictureView::FollowFile, Qt::QueuedConnection);
    };
    const auto decode = [wish = fWish, look = IsLoading() ? TPhotoLook() : SharpLook()](
                            TWorker& worker) { return PictureLoader().Decode(wish, worker.StopFlag(), look); };
    fReading.Start(decode, show);
    if (fReading.Finish(Moment))
        return;
    if (VolumeOf(Path()).IsNetwork)
        fAsksVolume.start();
    if (IsLoading())
        ShowLoading();
}

void TPictureView::ShowLoading()
{
    Blank();
    IO().Params().ResetInfo();
    fError.clear();
    fNote = tr("Loading…");
    Q_EMIT PictureChanged();
}

void TPictureView::StopReading()
{
    fReading.Abandon();
    fAsksVolume.stop();
    fIsLoading = false;
    fWhenLoaded.clear();
}

void TPictureView::GiveUpWithVolume()
{
    if (!VolumeAnswers(Path()))
        ShowNothing(NoAnswerText(Path()));
}

void TPictureView::WhenLoaded(std::function<void()> then)
{
    if (IsLoading())
        fWhenLoaded.push_back(std::move(then));
    else
        then();
}

void TPictureView::ShowSameAs(TPictureView& other)
{
    const TIEPaintLock lock(*this);
    StopReading();
    std::tie(fWish, fLook, fStamp, fId, fNote, fError) =
        std::tie(other.fWish, other.fLook, other.fStamp, other.fId, other.fNote, other.fError);
    if (!Path().isEmpty())
        WatchFolder();
    CurrentBitmap().AssignEx(other.CurrentBitmap());
    IO().AssignParams(other.IO());
    ExpectPhoto(TPhotoFile::CopyOf(IO().Params(), fWish));
    IOBitmapChanged();
    FitPicture();
    Q_EMIT PictureChanged();
}

void TPictureView::ShowFrame(int number, const TIEBitmap& frame, const QString& error)
{
    const TIEPaintLock lock(*this);
    const QElapsedTimer clock = StartedClock();
    StopReading();
    fWish.Quarters = 0;
    fWish.Frame = number;
    fError = error;
    CurrentBitmap().AssignEx(frame);
    TIOParams& params = IO().Params();
    const QSize stored = AsSeen({ frame.Width(), frame.Height() }); // there and back it is the same turn
    params.Width = params.OriginalWidth = stored.width();
    params.Height = params.OriginalHeight = stored.height();
    params.JPEG_ScaleUsed = 1;
    IOBitmapChanged();
    FitPicture();
    Changed(clock);
}

void TPictureView::ShowNothing(const QString& note)
{
    if (Path().isEmpty() && IsEmpty() && note == fNote)
        return;
    StopReading();
    fWish = {};
    fError.clear();
    fNote = note;
    Blank();
    Q_EMIT PictureChanged();
}

void TPictureView::FitPicture()
{
    if (OnFit)
        OnFit();
    else
        fZoom->FitZoom();
}

void TPictureView::Changed(const QElapsedTimer& clock)
{
    fSeconds = double(clock.elapsed()) / 1000;
    Q_EMIT PictureChanged();
    while (!fWhenLoaded.empty() && !IsLoading()) { // any of them may take long again
        const auto then = std::move(fWhenLoaded.front());
        fWhenLoaded.pop_front();
        then();
    }
}

// ---- Following the file

void TPictureView::WatchFolder()
{
    if (const QString folder = QFileInfo(Path()).path(); folder != std::exchange(fWatched, folder))
        fWatch.Watch(folder);
}

// A file that has gone is for its list to deal with.
void TPictureView::FollowFile()
{
    MovedFiles().Tell({}); // what is known by now: else another file may have the name
    if (!Path().isEmpty() && VolumeAnswers(Path()))
        ReadNew();
}

void TPictureView::ReadNew()
{
    if (const TFileStamp now = IEStampOfFile(Path()); now.Size < 0 || IsAsRead(Path(), fStamp, now))
        return;
    const TIEPaintLock lock(*this);
    Read();
}

// Moves that were done before the picture was read don't concern it.
void TPictureView::FollowMoves(const TFileMoves& moves)
{
    const QString path = NewPath(Path(), moves);
    if (path == Path() || IEStampOfFile(Path()) == fStamp)
        return;
    fWish.Path = path;
    PhotoMovedTo(path);
    WatchFolder();
    Q_EMIT PictureChanged();
    ReadNew(); // among many moves, some may have been done before
}

// ---- Turning

// Goes along to the worker, who may need long for a huge picture: the view is free to show another one.
struct TPictureView::TTurning
{
    void Run(const std::function<void(TIEBitmap&)>& turn, TWorker& worker)
    {
        const TIEWorkListener listener([&worker](int percent) {
            if (worker.Stopped())
                throw TStopped();
            if (percent != TIEWorkListener::Unknown)
                worker.Report(percent);
        });
        try {
            turn(Picture);
        } catch (...) { // the picture is as it was
            Failure = std::current_exception();
        }
    }

    const TPictureWish Before;
    const QString Note;
    const bool WasReading; // what comes then would come as it was wished for before
    const QElapsedTimer Clock = StartedClock();
    TIEBitmap Picture = {};
    std::exception_ptr Failure = {};
};

void TPictureView::Turn(const TPictureWish& turned, const QTransform& moved, std::function<void(TIEBitmap&)> turn)
{
    const THourglass hourglass;
    const TIEPaintLock lock(*this);
    const std::shared_ptr<TTurning> turning(new TTurning { fWish, fNote, fReading.Running() });
    ProcPictureMoved(moved);
    fWish = turned;
    turning->Picture = std::move(CurrentBitmap());
    fReading.Start([turning, turn = std::move(turn)](TWorker& worker) { turning->Run(turn, worker); },
        [this, turning] { EndTurn(*turning); });
    if (fReading.Finish(Moment))
        return;
    fIsLoading = true;
    Update();
    fNote = tr("Turning…");
    Q_EMIT PictureChanged();
}

void TPictureView::EndTurn(TTurning& turning)
{
    const TIEPaintLock lock(*this);
    CurrentBitmap() = std::move(turning.Picture);
    if (turning.Failure)
        fWish = turning.Before;
    if (std::exchange(fIsLoading, false))
        fNote = turning.Note;
    ExpectPhoto(TPhotoFile::CopyOf(IO().Params(), fWish));
    Update();
    fZoom->FollowView();
    if (turning.WasReading)
        Read();
    Changed(turning.Clock);
    if (turning.Failure)
        std::rethrow_exception(turning.Failure);
}

void TPictureView::Rotate(int quarters)
{
    if (IsLoading())
        return WhenLoaded([=, this] { Rotate(quarters); });
    if (IsEmpty())
        return;
    if (fWish.Quarters == 0) {
        constexpr int Glance = 100; // milliseconds: on a distant drive it takes longer
        fLook.clear();
        fLooking.Start(
            [path = Path()](TWorker&) { return LookOfFile(path); }, [this](const QByteArray& look) { fLook = look; });
        fLooking.Finish(Glance);
    }
    TPictureWish turned = fWish;
    turned.Quarters = (turned.Quarters + quarters) % 4;
    Turn(turned, IETurnedPlaces(quarters, BitmapRect().size()),
        [quarters](TIEBitmap& bitmap) { IETurnBitmap(bitmap, quarters); });
}

void TPictureView::RotatebyEXIFOrientation()
{
    if (IsLoading())
        return WhenLoaded([this] { RotatebyEXIFOrientation(); });
    TPictureWish turned = fWish;
    turned.Upright = true;
    turned.Quarters = 0;
    if (turned == fWish || IsEmpty())
        return;
    const int back = (4 - fWish.Quarters) % 4, orientation = fWish.Upright ? 1 : IO().Params().EXIF_Orientation;
    const QSize seen = BitmapRect().size(), before = back % 2 ? seen.transposed() : seen;
    Turn(turned, IETurnedPlaces(back, seen) * IEOrientedPlaces(orientation, before), [=](TIEBitmap& bitmap) {
        IETurnBitmap(bitmap, back);
        IEApplyEXIFOrientation(bitmap, orientation);
    });
}

QSize TPictureView::AsSeen(QSize stored)
{
    const bool wasOnItsSide = fWish.Upright && IELiesOnItsSide(IO().Params().EXIF_Orientation);
    return wasOnItsSide != (fWish.Quarters % 2 == 1) ? stored.transposed() : stored;
}

bool TPictureView::IgnoresOrientation()
{
    return !fWish.Upright && IO().Params().EXIF_Orientation > 1;
}

// ---- Why there is no picture, or not all of it

void TPictureView::TellReaders()
{
    const QString problem = fError.isEmpty() ? fNote : fError;
    const QString picture = Path().isEmpty() ? tr("No image") : QFileInfo(Path()).fileName();
    SetSpokenName(*this, IsEmpty() ? problem.isEmpty() ? picture : problem : picture + SizeText(*this));
    setAccessibleDescription(IsEmpty() ? QString() : problem);
}

void TPictureView::PaintNote(QPainter& painter) const
{
    constexpr int Margin = 24, Padding = 8;
    const QString text = fError.isEmpty() ? fNote : fError;
    if (text.isEmpty())
        return;
    const QRect room = viewport()->rect().adjusted(Margin, Margin, -Margin, -Margin);
    const int flags = Qt::AlignCenter | Qt::TextWordWrap;
    if (IsEmpty()) {
        const int gray = ShownColor(Background()).lightness() < 128 ? 170 : 100;
        painter.setPen(QColor(gray, gray, gray));
    } else {
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        painter.setBrush(QColor(0, 0, 0, 170));
        painter.drawRoundedRect(
            painter.fontMetrics().boundingRect(room, flags, text).adjusted(-Padding, -Padding, Padding, Padding), 6, 6);
        painter.setPen(Qt::white);
    }
    painter.drawText(room, flags, text);
}
