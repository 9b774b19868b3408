#include "editor/capture/Desktop.h"

#include "controls/commands/InnerLoop.h"
#include "editor/capture/PortalDesktop.h"
#include "editor/capture/X11Desktop.h"

#include <QEventLoop>
#include <QGuiApplication>
#include <QPainter>
#include <QScreen>
#include <QTimer>

QImage TDesktop::Grab(const QRect& area)
{
    QImage image(area.size(), QImage::Format_RGB32);
    if (image.isNull())
        throw std::bad_alloc();
    image.fill(Qt::black);
    QPainter painter(&image);
    for (QScreen* screen : QGuiApplication::screens())
        painter.drawPixmap(PixelsOf(*screen).translated(-area.topLeft()), screen->grabWindow());
    return image;
}

QPoint TDesktop::Pointer()
{
    const QPoint place = QCursor::pos();
    const QScreen* screen = QGuiApplication::screenAt(place);
    if (!screen)
        return place;
    const QRect points = screen->geometry(), pixels = PixelsOf(*screen);
    return pixels.topLeft() + (place - points.topLeft()) * (double(pixels.width()) / points.width());
}

bool IsUnderWayland()
{
    const QString platform = QGuiApplication::platformName();
    return platform.startsWith(u"wayland") || (platform == u"xcb" && qEnvironmentVariableIsSet("WAYLAND_DISPLAY"));
}

std::unique_ptr<TDesktop> MakeDesktop()
{
    if (IsUnderWayland())
        return MakePortalDesktop();
    return QGuiApplication::platformName() == u"xcb" ? MakeX11Desktop() : std::make_unique<TDesktop>();
}

// Under Wayland all monitors lie side by side at the greatest scale of any. Elsewhere Qt scales a screen's size, but
// not its place. What it has rounded then can be a pixel off.
QRect PixelsOf(const QScreen& screen)
{
    if (QGuiApplication::platformName().startsWith(u"wayland"))
        return QTransform::fromScale(qApp->devicePixelRatio(), qApp->devicePixelRatio()).mapRect(screen.geometry());
    const QRect scaled(screen.geometry().topLeft(), screen.size() * screen.devicePixelRatio());
    if (QGuiApplication::platformName() == u"xcb" && screen.devicePixelRatio() != 1)
        for (const QRect& monitor : X11Monitors()) {
            const QSize off = monitor.size() - scaled.size();
            if (monitor.topLeft() == scaled.topLeft() && std::max(std::abs(off.width()), std::abs(off.height())) <= 2)
                return monitor;
        }
    return scaled;
}

QRect WholeDesktop()
{
    QRect all;
    for (const QScreen* screen : QGuiApplication::screens())
        all |= PixelsOf(*screen);
    return all;
}

void Pause(int milliseconds)
{
    QEventLoop wait;
    QTimer::singleShot(std::max(milliseconds, 0), Qt::PreciseTimer, &wait, &QEventLoop::quit);
    const TInnerLoop loop;
    wait.exec(QEventLoop::ExcludeUserInputEvents);
}
