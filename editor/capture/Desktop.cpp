#include "editor/capture/Desktop.h"

#include "controls/commands/InnerLoop.h"
#include "editor/capture/X11Desktop.h"
#include "platform/desktop/Portal.h"

#include <QEventLoop>
#include <QGuiApplication>
#include <QPainter>
#include <QScreen>
#include <QTimer>
#include <QUrl>

namespace {

// Under Wayland only the desktop's portal may look at the screens.
class TPortalDesktop : public TDesktop
{
public:
    QImage Grab(const QRect& area) override
    {
        const QImage all = Screenshot();
        const QRect desktop = WholeDesktop();
        return all.isNull() ? all
                            : all.scaled(desktop.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
                                  .convertToFormat(QImage::Format_RGB32)
                                  .copy(area.translated(-desktop.topLeft()));
    }

private:
    static QImage Screenshot()
    {
        QEventLoop wait;
        QString address;
        bool hasFailed = false;
        const auto end = [&wait] { QMetaObject::invokeMethod(&wait, &QEventLoop::quit, Qt::QueuedConnection); };
        AskPortal(
            "Screenshot", "Screenshot", {}, {}, &wait,
            [&] {
                hasFailed = true;
                end();
            },
            [&](const QVariantMap& results) {
                address = results.value("uri").toString();
                end();
            });
        const TInnerLoop loop;
        wait.exec(QEventLoop::ExcludeUserInputEvents);
        if (hasFailed)
            throw std::runtime_error("This desktop doesn't let programs take screenshots.");
        const QString path = QUrl(address).toLocalFile();
        const QImage image(path);
        if (!image.isNull())
            QFile::remove(path); // it was made for us
        return image;
    }
};

} // namespace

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
    const QScreen* screen = QGuiApplication::screenAt(QCursor::pos());
    const QPoint corner = screen ? screen->geometry().topLeft() : QPoint();
    return corner + (QCursor::pos() - corner) * (screen ? screen->devicePixelRatio() : 1);
}

bool IsUnderWayland()
{
    const QString platform = QGuiApplication::platformName();
    return platform.startsWith(u"wayland") || (platform == u"xcb" && qEnvironmentVariableIsSet("WAYLAND_DISPLAY"));
}

std::unique_ptr<TDesktop> MakeDesktop()
{
    if (IsUnderWayland())
        return std::make_unique<TPortalDesktop>();
    return QGuiApplication::platformName() == u"xcb" ? MakeX11Desktop() : std::make_unique<TDesktop>();
}

// Qt scales a screen's size, but not its place. What it has rounded then can be a pixel off.
QRect PixelsOf(const QScreen& screen)
{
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
