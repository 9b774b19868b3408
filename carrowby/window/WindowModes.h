// The three views of the main window, and what belongs to them: monitors, the cursor, the cover of the desktop.
#pragma once

#include "carrowby/show/Show.h"
#include "controls/commands/Commands.h"

class QMouseEvent;

enum TWindowView : uint8_t { wvNormal, wvFullScreen, wvBorderOnly };

class TWindowModes : public QObject
{
    Q_OBJECT
public:
    // Adds "FullScreenView", "BorderOnlyView", "NormalView", "Minimize1", "StopShowAction" and the menus "GoTo1",
    // "Cursor1" and "Desktop1".
    TWindowModes(TCommands& commands, TCarrowbyOptions& options, TShow& show, TTransitionPlayer& player);

    void Launch(); // shows the window as the options say
    TWindowView View() const { return fView; }
    void SetView(TWindowView view);
    void SaveWindowPlacement() const; // that of the normal view, into the settings
    void SetCursorHidden(bool hidden);

Q_SIGNALS:
    void ViewChanged();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void AddCommands();
    void AddHideMenu(const QByteArray& name, const TCondition& hidden, const std::function<void(bool)>& hide,
        const TCondition& possible = Always);
    void SetDesktopHidden(bool hidden);
    void HideCoverWhileMinimized();
    void UpdateProportional();
    void GoToMonitor(int monitor);
    void SlideComesUp(const TSlide& slide);
    void TransitionPlayerMouseMove(QMouseEvent* event);

    TCommands& fCommands;
    QWidget& fWindow;
    TCarrowbyOptions& fOptions;
    TShow& fShow;
    TTransitionPlayer& fPlayer;
    TWindowView fView = wvNormal;
    QRect fFormPlace; // before the full screen
    Qt::WindowStates fFormState;
    QPoint fMPos; // where the button was pressed, on the screen
    QPoint fPressedPlace; // of the window then
    bool fDragged = false, fStartedByClick = false;
    std::unique_ptr<QWidget> fCarrowbyDesktop;
    QTimer fStateSettles; // a window being minimised may be reported as restored for a moment
};
