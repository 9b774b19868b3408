#include "controls/video/VideoPlayer.h"

#include "controls/imageview/ImageView.h"
#include "controls/video/PlayerModule.h"
#include "imaging/io/sources/VideoModule.h"
#include "imaging/processing/geometry/Orientation.h"
#include "platform/Module.h"

#include <QFile>

#include <thread>

namespace {

// The pictures of a film, each when its time has come. Where that takes too long, some are left out.
class TPictures
{
public:
    using TShow = std::function<void(TIEBitmap picture)>; // on the window thread

    TPictures(TWorker& worker, const TFilmClock& clock, TShow show)
        : fWorker(worker)
        , fClock(clock)
        , fShow(std::move(show))
    { }

    // Answers why there is none.
    QString Play(const QString& path)
    {
        const auto& module = LoadModule<TIEVideoModule>();
        const auto& player = LoadModule<TIEPlayerModule>();
        if (!module || !player)
            return module ? player.Problem : module.Problem;
        QFile file(path);
        if (!file.open(QIODevice::ReadOnly))
            return QObject::tr("The video can't be played.") + '\n' + file.errorString();
        const std::unique_ptr<TIEVideoDecoder> decoder = module->MakeDecoder(file);
        decoder->IsStopped = [this] { return fWorker.Stopped(); };
        if (decoder->Open() == TIEVideoDecoder::Opened)
            while (const auto time = decoder->Next(fIsLate))
                if (!fIsAnyShown || IsWanted(*time))
                    Show(*decoder, *time);
        if (fIsAnyShown || fWorker.Stopped())
            return {};
        return QObject::tr(
            "No picture can be decoded: the video is damaged, holds only sound, or the codec for it is missing.");
    }

private:
    bool IsWanted(double time)
    {
        constexpr double Late = 0.1, LongestStill = 0.3; // seconds
        const double now = fClock.Seconds();
        fIsLate = now - time > Late;
        return !fIsLate || now - fShownAt > LongestStill;
    }

    void Show(TIEVideoDecoder& decoder, double time)
    {
        constexpr double Step = 0.01; // seconds in which a pause or the end is noticed
        const auto picture = std::make_shared<TIEBitmap>(decoder.Picture());
        if (picture->IsEmpty())
            return;
        IEApplyEXIFOrientation(*picture, decoder.Facts().Orientation);
        for (double left = 0; fIsAnyShown && !fWorker.Stopped() && (left = time - fClock.Seconds()) > 0;)
            std::this_thread::sleep_for(std::chrono::duration<double>(std::min(left, Step)));
        fIsAnyShown = fWorker.Ask([show = fShow, picture] { show(std::move(*picture)); });
        fShownAt = fClock.Seconds();
    }

    TWorker& fWorker;
    const TFilmClock& fClock;
    const TShow fShow;
    double fShownAt = 0;
    bool fIsLate = false;
    bool fIsAnyShown = false;
};

void PlaySoundOf(const QString& path, TFilmClock& clock, const std::atomic<bool>& stopped)
{
    const auto& module = LoadModule<TIEVideoModule>();
    const auto& player = LoadModule<TIEPlayerModule>();
    if (QFile film(path); module && player && film.open(QIODevice::ReadOnly))
        if (const std::unique_ptr<TIESoundDecoder> sound = module->MakeSoundDecoder(film, stopped))
            player->PlaySound(*sound, clock, stopped);
}

} // namespace

TIEVideoPlayer::TIEVideoPlayer(TZidarUdView& view, QObject* parent)
    : QObject(parent)
    , fView(view)
{ }

TIEVideoPlayer::~TIEVideoPlayer() = default;

void TIEVideoPlayer::Connect(const QString& path)
{
    Disconnect();
    fClock = std::make_shared<TFilmClock>();
    fPaused = fHasBegun = false;
    const auto show = [this](TIEBitmap picture) { Show(std::move(picture)); };
    fPictures.Start([=, clock = fClock](TWorker& worker) { return TPictures(worker, *clock, show).Play(path); },
        [this](const QString& problem) { End(problem); });
    fSound.Start(
        [=, clock = fClock](TWorker& worker) { PlaySoundOf(path, *clock, worker.StopFlag()); }, [this] { End({}); });
    fScreenSaver.SetHeld(Running());
}

void TIEVideoPlayer::Run()
{
    fPaused = false;
    if (fHasBegun)
        fClock->Run();
    fScreenSaver.SetHeld(Running());
}

void TIEVideoPlayer::Pause()
{
    fPaused = true;
    if (fClock)
        fClock->Pause();
    fScreenSaver.SetHeld(Running());
}

void TIEVideoPlayer::Disconnect()
{
    fPictures.Abandon();
    fSound.Abandon();
    fScreenSaver.SetHeld(Running());
}

// The time runs from the first picture on, so that the sound doesn't hurry ahead while the film is opened.
void TIEVideoPlayer::Begin()
{
    fHasBegun = true;
    if (!fPaused)
        fClock->Run();
}

void TIEVideoPlayer::Show(TIEBitmap picture)
{
    fView.CurrentBitmap() = std::move(picture);
    fView.Update();
    if (!fHasBegun) {
        Begin();
        Q_EMIT Started({ fView.CurrentBitmap().Width(), fView.CurrentBitmap().Height() });
    }
    Q_EMIT NewFrame();
}

// The pictures or the sound.
void TIEVideoPlayer::End(const QString& problem)
{
    fScreenSaver.SetHeld(Running());
    if (!problem.isEmpty()) {
        Begin();
        Q_EMIT Failed(problem);
    }
    if (!Connected())
        Q_EMIT Ended();
}
