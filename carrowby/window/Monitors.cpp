#include "carrowby/window/Monitors.h"

#include "suite/settings/FormStorage.h"

#include <QGuiApplication>
#include <QScreen>
#include <QTimer>
#include <QWidget>
#include <QWindow>

namespace {

QSize PixelsOf(const QScreen* screen)
{
    return screen->size() * screen->devicePixelRatio();
}

} // namespace

int MonitorCount()
{
    return int(QGuiApplication::screens().size());
}

int MonitorOf(const QWidget& window)
{
    QScreen* const nearest =
        PlacesWindows() ? QGuiApplication::screenAt(window.frameGeometry().center()) : window.screen();
    return int(QGuiApplication::screens().indexOf(nearest ? nearest : window.screen()));
}

void MoveWindowToMonitor(QWidget& window, int monitor)
{
    const QList<QScreen*> screens = QGuiApplication::screens();
    QScreen* const from = screens.value(MonitorOf(window), window.screen());
    QScreen* const to = screens.value(monitor, QGuiApplication::primaryScreen());
    if (from == to)
        return;
    const Qt::WindowStates state = window.windowState();
    if (!PlacesWindows()) {
        ShowFullScreenOn(*to, window);
    } else if (state.testFlag(Qt::WindowFullScreen)) {
        window.setWindowState(Qt::WindowNoState);
        window.setGeometry(to->geometry());
        window.setWindowState(state);
    } else if (state.testFlag(Qt::WindowMaximized)) {
        constexpr int Settles = 100; // milliseconds: a late answer of the window manager would pass for the last size
        QRect place(QPoint(), NormalPlace(window).size().boundedTo(to->availableSize() * 0.9));
        place.moveCenter(to->availableGeometry().center());
        window.setWindowState(Qt::WindowNoState);
        window.setGeometry(place);
        QTimer::singleShot(Settles, &window, [&window] {
            if (!window.isFullScreen())
                window.setWindowState(window.windowState() | Qt::WindowMaximized);
        });
    } else {
        const QPoint offset = window.pos() - from->geometry().topLeft();
        window.move(to->geometry().topLeft() + QPoint(std::abs(offset.x()), std::abs(offset.y())));
    }
}

int MonitorForShape(TMonitorShape shape, const TCarrowbyOptions& options)
{
    return options.AutoMonitorSwitchMonitor1 == shape ? 0 : 1;
}

TTargetSizes ComputePlayerTargetSize(const QWidget& player, const TCarrowbyOptions& options)
{
    const qreal ratio = player.devicePixelRatioF();
    const QList<QScreen*> screens = QGuiApplication::screens();
    if (!options.ResizeImagetoFullScreen || screens.size() != 2) {
        const QSize size = options.ResizeImagetoFullScreen ? PixelsOf(player.screen()) : player.size() * ratio;
        return { size.expandedTo({ 1, 1 }), size.expandedTo({ 1, 1 }), ratio };
    }
    const QSize sizes[] = { PixelsOf(screens[0]), PixelsOf(screens[1]) };
    if (options.SwitchesMonitors())
        return { sizes[MonitorForShape(msLandscape, options)], sizes[MonitorForShape(msPortrait, options)], ratio };
    return { sizes[sizes[1].width() > sizes[0].width()], sizes[sizes[1].height() > sizes[0].height()], ratio };
}
