#include "controls/video/VideoPlayer.h"

#include "controls/imageview/ImageView.h"
#include "controls/video/MediaPlayback.h"
#include "platform/Module.h"

TIEVideoPlayer::TIEVideoPlayer(TZidarUdView& view, QObject* parent)
    : QObject(parent)
    , fView(view)
{ }

TIEVideoPlayer::~TIEVideoPlayer() = default;

void TIEVideoPlayer::Connect(const QString& path)
{
    Disconnect();
    const auto& module = LoadModule<TIEPlayerModule>();
    if (!module)
        return Finish(module.Problem);
    fStarted = false;
    fPlayback = module->Open(path);
    fPlayback->OnFrame = [this](const QImage& frame) { ShowFrame(frame); };
    fPlayback->OnEnd = [this] { Finish({}); };
    fPlayback->OnError = [this](const QString& reason) { Finish(reason); };
    Run();
}

void TIEVideoPlayer::Run()
{
    fPaused = false;
    if (fPlayback)
        fPlayback->Run();
}

void TIEVideoPlayer::Pause()
{
    fPaused = true;
    if (fPlayback)
        fPlayback->Pause();
}

void TIEVideoPlayer::Disconnect()
{
    ++fConnection;
    fPlayback.reset();
}

void TIEVideoPlayer::ShowFrame(const QImage& frame)
{
    fView.IEBitmap().FromQImage(frame);
    fView.Update();
    if (!std::exchange(fStarted, true))
        Q_EMIT Started(frame.size());
    Q_EMIT NewFrame();
}

// Later, since the playback that tells of it must not end within its own call.
void TIEVideoPlayer::Finish(const QString& error)
{
    QTimer::singleShot(0, this, [this, error, connection = fConnection] {
        if (connection != fConnection)
            return;
        Disconnect();
        if (error.isEmpty())
            Q_EMIT Ended();
        else
            Q_EMIT Failed(error);
    });
}
