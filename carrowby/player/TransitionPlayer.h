// Shows one picture, and changes from what it shows to a new one by a transition:
//
//     player.SetPicture(image);
//     player.Execute();
//
// Frames are drawn on a thread of the player's own and painted by the window thread, where every member is called
// and every signal is sent. A picture's device pixel ratio counts for its size on the screen.
#pragma once

#include "carrowby/player/Background.h"

#include <QElapsedTimer>
#include <QWidget>

#include <atomic>
#include <functional>
#include <mutex>
#include <thread>

class TTransitionPlayer : public QWidget
{
    Q_OBJECT

public:
    using TCustomDrawEvent = std::function<void(const QImage& picture, QImage& screen)>;
    static constexpr int CustomStyle = 0; // OnCustomDraw draws the frames; without it the new picture is there at once

    explicit TTransitionPlayer(QWidget* parent = nullptr);
    ~TTransitionPlayer() override;

    // ---- The picture to change to. A running transition keeps the one that it began with.
    const QImage& Picture() const { return fPicture; }
    void SetPicture(const QImage& picture);
    bool Empty() const { return fPicture.isNull(); }

    void Execute(); // nothing while busy or empty
    void Stop(); // the frame that was reached stays
    void Clear(); // only the background is left; nothing while busy
    bool Busy() const { return fBusy; }
    bool ShowsMoreOfOldPicture() const; // than of the new one
    QImage Display() const; // the frame that is shown, at the picture's size

    // ---- The transition
    int Style() const { return fStyle; }
    void SetStyle(int style); // up to TransitionStyleCount; others are ignored
    QString StyleName() const;
    void SetStyleName(const QString& name);
    static QStringList GetStyleNames(); // of the styles from 1 on

    int Step() const { return fStep; } // percent for each frame
    void SetStep(int step);
    int Delay() const { return fDelay; } // milliseconds between frames
    void SetDelay(int delay) { fDelay = std::clamp(delay, 0, 0xFFFF); }
    bool ExactTiming() const { return fExactTiming; } // a late frame moves further
    void SetExactTiming(bool exact) { fExactTiming = exact; }
    bool Reverse() const { return fReverse; } // from 100 down to 0: what was shown leaves by the way that it came
    void SetReverse(bool reverse) { fReverse = reverse; }
    bool OverDraw() const { return fOverDraw; } // start from the frame that is shown, when it has the same size
    void SetOverDraw(bool overDraw) { fOverDraw = overDraw; }
    bool Threaded() const { return fThreaded; } // off: Execute returns at the end, and handles events meanwhile
    void SetThreaded(bool threaded) { fThreaded = threaded; }
    bool Manual() const { return fManual; } // only SetProgress moves the transition
    void SetManual(bool manual);
    int Progress() const { return fProgress; }
    void SetProgress(int progress); // nothing unless busy

    // ---- Placement
    bool Center() const { return fCenter; }
    void SetCenter(bool center) { SetLayoutValue(fCenter, center); }
    bool Stretch() const { return fStretch; }
    void SetStretch(bool stretch) { SetLayoutValue(fStretch, stretch); }
    bool Proportional() const { return fProportional; }
    void SetProportional(bool proportional) { SetLayoutValue(fProportional, proportional); }
    int FrameWidth() const { return fFrameWidth; }
    void SetFrameWidth(int width);
    QColor FrameColor() const { return fFrameColor; }
    void SetFrameColor(const QColor& color);
    bool AutoSize() const { return fAutoSize; } // the control takes the size of the picture and its frame
    void SetAutoSize(bool autoSize);
    QRect DisplayRect() const { return fDisplayRect; }
    QSize sizeHint() const override;

    // ---- What lies around the picture; the colour shows through its transparent parts too.
    QColor Color() const { return fBackground.Color; }
    void SetColor(const QColor& color) { SetBackgroundValue(fBackground.Color, color); }
    TBackgroundMode BgMode() const { return fBackground.Mode; }
    void SetBgMode(TBackgroundMode mode) { SetBackgroundValue(fBackground.Mode, mode); }
    const QImage& BgPicture() const { return fBackground.Picture; }
    void SetBgPicture(const QImage& picture) { SetBackgroundValue(fBackground.Picture, picture); }

    // ---- Called on the thread that draws the frame: they touch no widget, and aren't changed while busy.
    TCustomDrawEvent OnBeforeNewFrame; // the screen holds the start frame
    TCustomDrawEvent OnCustomDraw;
    TCustomDrawEvent OnAfterNewFrame;

Q_SIGNALS:
    void OnChange(); // of the picture
    void OnStart(QImage& picture, QImage& screen); // before the first frame; both may be drawn into
    void OnProgress(int progress);
    void OnComplete(); // the end was reached; OnStop follows
    void OnStop();

    void OnClick();
    void OnDblClick();
    void OnMouseDown(QMouseEvent* event);
    void OnMouseMove(QMouseEvent* event); // with and without a button
    void OnMouseEnter();
    void OnMouseLeave();

protected:
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    template <typename T> void SetLayoutValue(T& field, const T& value)
    {
        if (std::exchange(field, value) != value)
            UpdateDisplayRect();
    }
    template <typename T> void SetBackgroundValue(T& field, const T& value)
    {
        if (std::exchange(field, value) != value)
            BackgroundChanged();
    }

    void PrepareTransition();
    void RunTransition();
    void RunOnWindowThread();
    void StartTransitionTimer();
    void StopTransitionTimer();
    void TransitionTimerProc(const std::stop_token& stop, int run);
    bool IsCut() const { return fStyle == CustomStyle && !OnCustomDraw; }
    bool AdvanceProgress(); // false: the frame is the same
    int EndProgress() const { return fReverse ? 0 : 100; }
    void RenderFrame();
    void RenderManualFrame();
    void ShowProgress(int progress);
    void FinishTransition();
    void ReleasePictures();

    void UpdateDisplayRect();
    void BackgroundChanged();
    void PaintOldPicBackground();
    void PaintDisplay(QPainter& painter);
    void TellOfMouse(QEvent* event);

    QImage fPicture;
    TPlayerBackground fBackground;
    QColor fFrameColor;
    int fFrameWidth = 0;
    bool fCenter = false, fStretch = false, fProportional = false, fAutoSize = false;
    bool fOverDraw = true, fThreaded = true, fManual = false;
    std::atomic<int> fStyle = 51, fStep = 4, fDelay = 40, fProgress = 0;
    std::atomic<bool> fReverse = false, fExactTiming = false;

    bool fBusy = false, fStopping = false;
    bool fDynamicOldPic = false; // the start frame is the background, and follows it
    bool fPressed = false;
    int fRun = 0; // counts the halts: what an earlier run has posted is void
    QSize fPicSize = { 0, 0 }; // of the display on the screen, before it is fitted
    QRect fDisplayRect;

    // A frame is drawn into fNextDisplay under fRenderLock, so that painting never waits for an effect.
    std::recursive_mutex fRenderLock;
    QImage fOldPic, fPic, fNextDisplay;
    uint32_t fSeed = 0;
    QElapsedTimer fLastUpdateTime;
    mutable std::mutex fDisplayLock;
    QImage fDisplay;
    std::jthread fTimer;
};
