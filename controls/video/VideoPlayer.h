// Plays a video, with its sound, in an image view, whose zoom and place apply to it.
#pragma once

#include "platform/BackgroundWork.h"
#include "platform/desktop/ScreenSaver.h"

#include <QObject>
#include <QSize>

#include <memory>

class TFilmClock;
class TIEBitmap;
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
    bool Connected() const { return fPictures.Running() || fSound.Running(); }
    bool Running() const { return Connected() && !fPaused; }

Q_SIGNALS:
    void Started(QSize size); // the first picture is in the view
    void NewFrame();
    void Ended(); // it is disconnected by then
    void Failed(const QString& reason); // there is no picture; any sound goes on until Ended

private:
    void Show(TIEBitmap picture);
    void Begin();
    void End(const QString& problem);

    TZidarUdView& fView;
    std::shared_ptr<TFilmClock> fClock;
    TBackgroundWork fPictures, fSound;
    bool fPaused = false;
    bool fHasBegun = false;
    TScreenSaverHold fScreenSaver;
};
