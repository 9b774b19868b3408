#include "carrowby/window/WindowModes.h"

#include "carrowby/player/TransitionPlayer.h"
#include "carrowby/window/Monitors.h"
#include "suite/settings/FormStorage.h"

#include <QAction>
#include <QApplication>
#include <QMouseEvent>
#include <QScreen>
#include <QWindow>

namespace {

constexpr int Settles = 200; // milliseconds that a window manager may take
constexpr QKeyCombination FullScreenKey = Qt::CTRL | Qt::Key_F, BorderOnlyKey = Qt::CTRL | Qt::Key_D;

std::unique_ptr<QWidget> MakeDesktopCover()
{
    auto cover = std::make_unique<QWidget>(nullptr, Qt::FramelessWindowHint | Qt::WindowDoesNotAcceptFocus);
    cover->setObjectName("CarrowbyDesktop");
    cover->setWindowTitle(QObject::tr("Carrowby Desktop"));
    cover->setAttribute(Qt::WA_ShowWithoutActivating);
    cover->setPalette(QPalette(Qt::black, Qt::black));
    cover->setFixedSize(cover->screen()->virtualSize());
    cover->move(cover->screen()->virtualGeometry().topLeft());
    return cover;
}

} // namespace

TWindowModes::TWindowModes(TCommands& commands, TCarrowbyOptions& options, TShow& show, TTransitionPlayer& player)
    : fCommands(commands)
    , fWindow(commands.Window())
    , fOptions(options)
    , fShow(show)
    , fPlayer(player)
{
    AddCommands();
    SetCursorHidden(false);
    fWindow.installEventFilter(this);
    fStateSettles.setSingleShot(true);
    fStateSettles.setInterval(Settles);
    fStateSettles.callOnTimeout(this, &TWindowModes::HideCoverWhileMinimized);
    show.ComputePlayerTargetSize = [&player, &options] { return ComputePlayerTargetSize(player, options); };
    connect(&show, &TShow::SlideComesUp, this, &TWindowModes::SlideComesUp);
    connect(&player, &TTransitionPlayer::OnMouseDown, this, [this](QMouseEvent* event) {
        fMPos = event->globalPosition().toPoint();
        fPressedPlace = fWindow.pos();
        fDragged = false;
    });
    connect(&player, &TTransitionPlayer::OnMouseMove, this, &TWindowModes::TransitionPlayerMouseMove);
    connect(&player, &TTransitionPlayer::OnClick, this, [this] {
        if (fDragged)
            return;
        fStartedByClick = !fShow.Running();
        fShow.Start();
    });
    connect(&player, &TTransitionPlayer::OnDblClick, this, [this] { // two steps, but only one start
        if (!fStartedByClick)
            fShow.Start();
    });
    OnChangeOf(options.AutoMonitorSwitch, this, [this] {
        if (fOptions.AutoMonitorSwitch && fWindow.isMaximized())
            fOptions.ResizeImagetoFullScreen = true;
    });
    connect(qApp, &QGuiApplication::screenAdded, &commands, &TCommands::UpdateSoon);
    connect(qApp, &QGuiApplication::screenRemoved, &commands, &TCommands::UpdateSoon);
}

void TWindowModes::AddCommands()
{
    const TCondition normal = [this] { return fView == wvNormal; }, other = [this] { return fView != wvNormal; };
    const TCondition twoMonitors = [] { return MonitorCount() > 1; };
    fCommands.Add({
        { "FullScreenView", tr("&Full Screen View"), "view-fullscreen", { FullScreenKey },
            [this] { SetView(wvFullScreen); }, normal, {}, normal },
        { "BorderOnlyView", tr("Border Only View"), "window", { BorderOnlyKey }, [this] { SetView(wvBorderOnly); },
            normal, {}, normal },
        { "NormalView", tr("N&ormal View"), "view-restore", { FullScreenKey }, [this] { SetView(wvNormal); }, other, {},
            other },
        { "StopShowAction", tr("Stop Show"), "", { Qt::Key_Escape },
            [this] { fShow.Running() ? fShow.Stop() : SetView(wvNormal); } },
        { "Minimize1", tr("Minimize"), "window-minimize", { Qt::Key_M }, [this] { fWindow.showMinimized(); } },
        { "GoTo1stMonitor", tr("&1st Monitor"), "", { Qt::CTRL | Qt::Key_1 }, [this] { GoToMonitor(0); }, twoMonitors,
            {}, Always, tr("Switches Window to 1st Monitor") },
        { "GoTo2ndMonitor", tr("&2nd Monitor"), "", { Qt::CTRL | Qt::Key_2 }, [this] { GoToMonitor(1); }, twoMonitors,
            {}, Always, tr("Switches Window to 2nd Monitor") },
    });
    fCommands.AddMenu({ "GoTo1", tr("&Go To"), "video-display", { "GoTo1stMonitor", "GoTo2ndMonitor" }, twoMonitors });
    AddHideMenu(
        "Cursor", [this] { return fPlayer.cursor() == Qt::BlankCursor; }, [this](bool on) { SetCursorHidden(on); });
    AddHideMenu(
        "Desktop", [this] { return bool(fCarrowbyDesktop); }, [this](bool on) { SetDesktopHidden(on); }, PlacesWindows);
}

void TWindowModes::AddHideMenu(
    const QByteArray& name, const TCondition& hidden, const std::function<void(bool)>& hide, const TCondition& possible)
{
    const TCondition shown = std::not_fn(hidden);
    const TCommandNames items { "Hide" + name + '1', "Show" + name + '1' };
    fCommands.Add({
        { items[0], tr("Hide"), "", {}, [hide] { hide(true); }, shown, hidden },
        { items[1], tr("Show"), "", {}, [hide] { hide(false); }, hidden, shown },
    });
    fCommands.AddMenu({ name + '1', tr(name), "", items, possible, [this] { return fView == wvFullScreen; } });
}

void TWindowModes::Launch()
{
    fWindow.resize(QSize(1200, 800).boundedTo(fWindow.screen()->availableSize() * 0.9));
    RestoreForm(fWindow, CarrowbyIni(), OptionsSection);
    if (fOptions.LaunchAsMaximized)
        fWindow.setWindowState(Qt::WindowMaximized);
    SetView(fOptions.LaunchInFullScreenView ? wvFullScreen : fOptions.LaunchInBorderOnlyView ? wvBorderOnly : wvNormal);
    fWindow.show();
}

void TWindowModes::SetView(TWindowView view)
{
    const TWindowView before = std::exchange(fView, view);
    if (before == view)
        return;
    Q_EMIT ViewChanged();
    UpdateProportional();
    if (view == wvFullScreen) {
        fFormState = fWindow.windowState() & Qt::WindowMaximized;
        fFormPlace = fFormState ? QRect() : fWindow.geometry();
        fWindow.showFullScreen();
    } else if (before == wvFullScreen) {
        LeaveFullScreen(fWindow, fFormState);
        if (fFormPlace.isValid())
            fWindow.setGeometry(ReachablePlace(fFormPlace));
    } else {
        const QRect place = NormalPlace(fWindow);
        const Qt::WindowStates state = std::exchange(fFormState, fWindow.windowState() & Qt::WindowMaximized);
        fWindow.setWindowFlag(Qt::FramelessWindowHint, view == wvBorderOnly);
        fWindow.setWindowState(Qt::WindowNoState);
        fWindow.setGeometry(place);
        if (view == wvNormal)
            fWindow.setWindowState(state);
        fWindow.show();
        fWindow.activateWindow();
        // It may have asked where it is before the window manager has put its new frame there.
        QTimer::singleShot(Settles, this, [this, place] {
            if (fWindow.windowState() == Qt::WindowNoState && fWindow.geometry() != place)
                fWindow.setGeometry(place);
        });
    }
    SetCursorHidden(view == wvFullScreen && fOptions.HideCursorInFullScreenView);
    SetDesktopHidden(view == wvFullScreen && fOptions.HideDesktopInFullScreenView);
    fCommands["NormalView"].setShortcut(view == wvBorderOnly ? BorderOnlyKey : FullScreenKey);
    fCommands.Update();
    fPlayer.setFocus();
}

void TWindowModes::SaveWindowPlacement() const
{
    SaveForm(fWindow, CarrowbyIni(), OptionsSection);
}

void TWindowModes::SetCursorHidden(bool hidden)
{
    fPlayer.setCursor(hidden ? Qt::BlankCursor : Qt::PointingHandCursor);
    fCommands.UpdateSoon();
}

void TWindowModes::SetDesktopHidden(bool hidden)
{
    fCarrowbyDesktop = hidden && PlacesWindows() ? MakeDesktopCover() : nullptr;
    if (!fCarrowbyDesktop)
        return;
    fCarrowbyDesktop->show();
    fWindow.raise();
    fWindow.activateWindow();
}

bool TWindowModes::eventFilter(QObject*, QEvent* event)
{
    if (event->type() == QEvent::WindowStateChange)
        fStateSettles.start();
    return false;
}

// It would leave a black desktop, with the task bar and so the way back under it.
void TWindowModes::HideCoverWhileMinimized()
{
    if (fCarrowbyDesktop && fWindow.isMinimized())
        fCarrowbyDesktop->hide();
    else if (fCarrowbyDesktop && fCarrowbyDesktop->isHidden())
        SetDesktopHidden(true);
}

// Otherwise a picture as wide as the screen isn't shrunk, and loses its top and bottom.
void TWindowModes::UpdateProportional()
{
    fPlayer.SetProportional(!(fOptions.AutoFillSmallImage && fView == wvFullScreen));
}

void TWindowModes::GoToMonitor(int monitor)
{
    if (monitor >= MonitorCount() || monitor == MonitorOf(fWindow))
        return;
    const QPoint from = fWindow.screen()->geometry().topLeft();
    if (!PlacesWindows())
        SetView(wvFullScreen);
    MoveWindowToMonitor(fWindow, monitor);
    fFormPlace.translate(QGuiApplication::screens().at(monitor)->geometry().topLeft() - from);
    if (fOptions.ShowTrayIcon)
        fWindow.setWindowState(fWindow.windowState() & ~Qt::WindowMinimized);
}

void TWindowModes::SlideComesUp(const TSlide& slide)
{
    UpdateProportional();
    if (!fOptions.SwitchesMonitors())
        return;
    fPlayer.Clear();
    const bool canMove = PlacesWindows() || fView == wvFullScreen;
    if (const QSize size = slide.Size; canMove && size.width() != size.height())
        GoToMonitor(MonitorForShape(size.width() < size.height() ? msPortrait : msLandscape, fOptions));
}

void TWindowModes::TransitionPlayerMouseMove(QMouseEvent* event)
{
    if (fView != wvBorderOnly || !event->buttons().testFlag(Qt::LeftButton))
        return;
    const QPoint way = event->globalPosition().toPoint() - fMPos;
    fDragged |= way.manhattanLength() >= QApplication::startDragDistance();
    if (fDragged && !PlacesWindows())
        fWindow.windowHandle()->startSystemMove();
    else if (fDragged)
        fWindow.move(fPressedPlace + way);
}
