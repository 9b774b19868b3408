// Video with sound, played by Qt Multimedia.
#include "controls/video/MediaPlayback.h"
#include "modules/player/Pictures.h"
#include "platform/Module.h"

#include <QAudioDevice>
#include <QAudioOutput>
#include <QFileInfo>
#include <QMediaDevices>
#include <QMediaPlayer>
#include <QUrl>
#include <QVideoFrame>
#include <QVideoSink>

namespace {

class TPlayback : public TIEMediaPlayback
{
public:
    explicit TPlayback(const QString& path)
        : fPath(path)
        , fPictures(path)
    {
        if (!QMediaDevices::defaultAudioOutput().isNull()) // without one it plays silently
            fPlayer.setAudioOutput(&fSound.emplace());
        fPlayer.setVideoSink(&fSink);
        QObject::connect(&fSink, &QVideoSink::videoFrameChanged, &fListener, [this](const QVideoFrame& frame) {
            if (frame.isValid())
                Take(frame);
        });
        QObject::connect(&fPlayer, &QMediaPlayer::mediaStatusChanged, &fListener, [this](auto status) {
            if (status == QMediaPlayer::EndOfMedia)
                OnEnd();
        });
        QObject::connect(&fPlayer, &QMediaPlayer::errorOccurred, &fListener,
            [this](QMediaPlayer::Error error, const QString& text) { OnError(Reason(error, text)); });
    }

    void Run() override
    {
        if (!fPictures.IsPlayable())
            return OnError(
                Reason(QFileInfo(fPath).isReadable() ? QMediaPlayer::FormatError : QMediaPlayer::ResourceError, {}));
        if (fPlayer.source().isEmpty())
            fPlayer.setSource(QUrl::fromLocalFile(fPath));
        fPlayer.play();
    }
    void Pause() override { fPlayer.pause(); }

private:
    static QString Reason(QMediaPlayer::Error error, const QString& text)
    {
        const QString sentence = error == QMediaPlayer::FormatError
            ? QObject::tr("The video is damaged, or the codec for it is missing.")
            : QObject::tr("The video can't be played.");
        return (sentence + '\n' + text).trimmed();
    }

    // Where showing is slower than playing, only the newest picture is shown.
    void Take(const QVideoFrame& frame)
    {
        fPictures.Note(frame);
        if (std::exchange(fWaiting, frame).isValid())
            return;
        QMetaObject::invokeMethod(
            &fListener,
            [this] {
                if (const QImage image = fPictures.Of(std::exchange(fWaiting, {})); !image.isNull())
                    OnFrame(image);
            },
            Qt::QueuedConnection);
    }

    QString fPath;
    TPictures fPictures;
    QVideoFrame fWaiting;
    std::optional<QAudioOutput> fSound;
    QVideoSink fSink;
    QMediaPlayer fPlayer;
    QObject fListener; // ends first, so that nothing is heard of the player's end
};

class TPlayerModule : public TIEPlayerModule
{
public:
    // Qt's other engine plays only what the user has installed plug-ins for.
    TPlayerModule()
    {
        if (!qEnvironmentVariableIsSet("QT_MEDIA_BACKEND"))
            qputenv("QT_MEDIA_BACKEND", "ffmpeg");
    }

    std::unique_ptr<TIEMediaPlayback> Open(const QString& path) override { return std::make_unique<TPlayback>(path); }
};

} // namespace

SUITE_MODULE(TIEPlayerModule, TPlayerModule)
