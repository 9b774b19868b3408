// Plays a video, with its sound, in an image view, whose zoom and place apply to it.
#pragma once

#include <QObject>
#include <QSize>

#include <memory>

class TIEMediaPlayback;
class TZidarUdView;

class TIEVideoPlayer : public QObject
{
    Q_OBJECT
public:
    explicit TIEVideoPlayer(TZidarUdView& view, QObject* parent = nullptr);
    ~TIEVideoPlayer() override;

    void Connect(const QString& path); // and runs it from its beginning
    void Run(); // after a pause
    void Pause();
    void Disconnect(); // the last picture stays
    bool Connected() const { return fPlayback != nullptr; }
    bool Running() const { return Connected() && !fPaused; }

Q_SIGNALS:
    void Started(QSize size); // the first picture is in the view
    void NewFrame();
    // It is disconnected by then.
    void Ended();
    void Failed(const QString& reason);

private:
    void ShowFrame(const QImage& frame);
    void Finish(const QString& error);

    TZidarUdView& fView;
    std::unique_ptr<TIEMediaPlayback> fPlayback;
    int fConnection = 0; // counts them, so that news of an earlier one are known
    bool fPaused = false;
    bool fStarted = false;
};
