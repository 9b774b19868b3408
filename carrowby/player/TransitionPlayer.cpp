// The course of a transition.
#include "carrowby/player/TransitionPlayer.h"

#include "controls/commands/InnerLoop.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/processing/transitions/TransitionEffects.h"

#include <QEventLoop>
#include <QPainter>
#include <QPointer>
#include <QRandomGenerator>
#include <QScopedValueRollback>
#include <QTimer>

#include <condition_variable>

namespace {

const QString CustomStyleName = "Custom";

QImage NewFrame(const QImage& like)
{
    QImage frame(like.size(), QImage::Format_RGB32);
    if (frame.isNull())
        throw EIEException("There is not enough memory to show the image.");
    frame.setDevicePixelRatio(like.devicePixelRatio());
    return frame;
}

QImage Flattened(const QImage& picture, const QColor& background)
{
    if (picture.format() == QImage::Format_RGB32)
        return picture;
    QImage frame = NewFrame(picture);
    if (picture.hasAlphaChannel())
        frame.fill(background);
    QPainter(&frame).drawImage(QPoint(), picture);
    return frame;
}

} // namespace

TTransitionPlayer::TTransitionPlayer(QWidget* parent)
    : QWidget(parent)
    , fFrameColor(palette().color(QPalette::Active, QPalette::Mid))
{
    fBackground.Color = palette().color(QPalette::Window);
    setAttribute(Qt::WA_OpaquePaintEvent);
    setMouseTracking(true);
    resize(sizeHint());
}

TTransitionPlayer::~TTransitionPlayer()
{
    StopTransitionTimer();
}

void TTransitionPlayer::SetPicture(const QImage& picture)
{
    fPicture = picture;
    SetAutoSize(fAutoSize);
    Q_EMIT OnChange();
}

bool TTransitionPlayer::ShowsMoreOfOldPicture() const
{
    return fBusy && !fDynamicOldPic && std::abs(fProgress - EndProgress()) > 50;
}

QImage TTransitionPlayer::Display() const
{
    std::lock_guard lock(fDisplayLock);
    return fDisplay;
}

void TTransitionPlayer::SetStyle(int style)
{
    if (style >= CustomStyle && style <= TransitionStyleCount && fStyle.exchange(style) != style)
        RenderManualFrame();
}

QString TTransitionPlayer::StyleName() const
{
    return fStyle == CustomStyle ? CustomStyleName : TransitionEffects[fStyle - 1].Name;
}

void TTransitionPlayer::SetStyleName(const QString& name)
{
    const QStringList names = QStringList(CustomStyleName) + GetStyleNames();
    const auto isNamed = [&](const QString& other) { return name.compare(other, Qt::CaseInsensitive) == 0; };
    SetStyle(int(std::find_if(names.begin(), names.end(), isNamed) - names.begin()));
}

QStringList TTransitionPlayer::GetStyleNames()
{
    QStringList names;
    for (const TTransitionEffect& effect : TransitionEffects)
        names << effect.Name;
    return names;
}

void TTransitionPlayer::SetStep(int step)
{
    fStep = step > 100 ? 99 : std::max(step, 1);
}

void TTransitionPlayer::SetManual(bool manual)
{
    if (std::exchange(fManual, manual) == manual)
        return;
    StopTransitionTimer();
    if (!fBusy)
        fProgress = 100 - EndProgress();
    RunTransition();
}

void TTransitionPlayer::SetProgress(int progress)
{
    progress = std::clamp(progress, 0, 100);
    if (!fBusy || fProgress.exchange(progress) == progress)
        return;
    RenderFrame();
    ShowProgress(progress);
}

void TTransitionPlayer::Execute()
{
    if (Empty() || fBusy)
        return;
    const QPointer self(this);
    fBusy = true;
    try {
        PrepareTransition();
        RunTransition();
    } catch (...) {
        if (self)
            ReleasePictures();
        throw;
    }
}

void TTransitionPlayer::Stop()
{
    if (!fBusy || fStopping)
        return;
    const QScopedValueRollback stopping(fStopping, true);
    FinishTransition();
}

void TTransitionPlayer::Clear()
{
    if (fBusy)
        return;
    fDisplay = {};
    fPicSize = { 0, 0 };
    UpdateDisplayRect();
}

void TTransitionPlayer::PrepareTransition()
{
    const bool sameSize =
        fDisplay.size() == fPicture.size() && fDisplay.devicePixelRatio() == fPicture.devicePixelRatio();
    fDynamicOldPic = !fOverDraw || !sameSize;
    fPic = Flattened(fPicture, Color());
    fOldPic = fDynamicOldPic ? NewFrame(fPic) : fDisplay;
    fNextDisplay = NewFrame(fPic);
    fSeed = QRandomGenerator::global()->generate();
    fProgress = 0;
    fPicSize = fPic.deviceIndependentSize().toSize().expandedTo({ 1, 1 });
    UpdateDisplayRect();
    fDisplay = fOldPic;
    fProgress = 100 - EndProgress();
    Q_EMIT OnStart(fPic, fOldPic);
}

void TTransitionPlayer::RunTransition()
{
    if (!fBusy || fManual || fStopping || fTimer.joinable())
        return;
    fLastUpdateTime.start();
    if (fThreaded && !IsCut())
        StartTransitionTimer();
    else
        RunOnWindowThread();
}

void TTransitionPlayer::RunOnWindowThread()
{
    const auto running = [self = QPointer(this), run = fRun] { return self && self->fRun == run; };
    while (running()) {
        if (AdvanceProgress())
            ShowProgress(fProgress);
        if (!running())
            return;
        if (fProgress == EndProgress())
            return FinishTransition();
        QEventLoop pause;
        QTimer::singleShot(Delay(), Qt::PreciseTimer, &pause, &QEventLoop::quit);
        const TInnerLoop loop;
        pause.exec();
    }
}

void TTransitionPlayer::StartTransitionTimer()
{
    fDelay = std::max(Delay(), 1);
    fTimer = std::jthread([this, run = fRun](std::stop_token stop) { TransitionTimerProc(stop, run); });
}

void TTransitionPlayer::StopTransitionTimer()
{
    ++fRun;
    fTimer = {};
    update(fDisplayRect); // the notice of the last frame is void now
}

void TTransitionPlayer::TransitionTimerProc(const std::stop_token& stop, int run)
{
    const auto post = [&](auto call) {
        const auto unlessVoid = [this, run, call] {
            if (run == fRun)
                call();
        };
        QMetaObject::invokeMethod(this, unlessVoid, Qt::QueuedConnection);
    };
    using Clock = std::chrono::steady_clock;
    const std::chrono::milliseconds period(Delay());
    std::mutex mutex;
    std::unique_lock lock(mutex);
    std::condition_variable_any sleeper;
    try {
        Clock::time_point due = Clock::now();
        do {
            due = std::max(due + period, Clock::now());
            if (sleeper.wait_until(lock, stop, due, [&] { return stop.stop_requested(); }))
                return;
            if (AdvanceProgress())
                post([this, progress = Progress()] { ShowProgress(progress); });
        } while (fProgress != EndProgress());
        post([this] { FinishTransition(); });
    } catch (...) {
        post([this, failure = std::current_exception()] {
            Stop();
            std::rethrow_exception(failure);
        });
    }
}

bool TTransitionPlayer::AdvanceProgress()
{
    constexpr qint64 LongestLag = 1'000'000; // milliseconds
    const int elapsed = int(std::min(fLastUpdateTime.elapsed(), LongestLag)), delay = fDelay;
    const int step = IsCut() ? 100 : fExactTiming && delay > 0 ? MulDiv(fStep, elapsed, delay) : Step();
    if (step == 0) // the time counts for a later frame
        return false;
    fLastUpdateTime.restart();
    const int progress = std::clamp(fProgress + (fReverse ? -step : step), 0, 100);
    if (fProgress.exchange(progress) == progress)
        return false;
    RenderFrame();
    return true;
}

void TTransitionPlayer::RenderFrame()
{
    std::lock_guard lock(fRenderLock);
    if (!fNextDisplay.isDetached() || fNextDisplay.size() != fPic.size())
        fNextDisplay = NewFrame(fPic);
    fNextDisplay.setDevicePixelRatio(fPic.devicePixelRatio());
    QImage start = fOldPic;
    if (OnBeforeNewFrame)
        OnBeforeNewFrame(fPic, start);

    const int style = fStyle, progress = fProgress;
    const QImage &below = fReverse ? fPic : start, &above = fReverse ? start : fPic;
    if (IsCut()) {
        CopyFrame(fPic, fNextDisplay);
    } else if (style != CustomStyle) {
        DrawTransitionFrame(fNextDisplay, below, above, style, progress, fSeed);
    } else {
        CopyFrame(progress < 100 ? below : above, fNextDisplay);
        if (progress > 0 && progress < 100)
            OnCustomDraw(above, fNextDisplay);
    }
    if (OnAfterNewFrame)
        OnAfterNewFrame(fPic, fNextDisplay);

    std::lock_guard displayLock(fDisplayLock);
    fDisplay.swap(fNextDisplay);
}

void TTransitionPlayer::RenderManualFrame()
{
    if (!fBusy || !fManual || fStopping)
        return;
    RenderFrame();
    update(fDisplayRect);
}

void TTransitionPlayer::ShowProgress(int progress)
{
    update(fDisplayRect);
    Q_EMIT OnProgress(progress);
}

void TTransitionPlayer::FinishTransition()
{
    ReleasePictures();
    if (!fStopping)
        Q_EMIT OnComplete();
    Q_EMIT OnStop();
}

void TTransitionPlayer::ReleasePictures()
{
    StopTransitionTimer();
    fBusy = false;
    fPic = fOldPic = fNextDisplay = {};
}
