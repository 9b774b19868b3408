#include "suite/application/Devices.h"

#include "suite/application/Activation.h"

#include <QAbstractNativeEventFilter>
#include <QApplication>
#include <QResizeEvent>
#include <QScreen>
#include <QTimer>
#include <QWindow>

#include <algorithm>
#include <wayland-client-protocol.h>
#include <xcb/xcb.h>
#include <xcb/xcbext.h>

namespace {

// Qt asks for the list of devices when one is added. One that was off at that time is missing in it, and its first
// gesture or touch ends the program: so it asks again when one is switched on.
class TDevicesOfX : public QAbstractNativeEventFilter
{
public:
    explicit TDevicesOfX(xcb_connection_t* link)
    {
        static xcb_extension_t input { "XInputExtension", 0 };
        fExtension = xcb_get_extension_data(link, &input)->major_opcode;
    }

    bool nativeEventFilter(const QByteArray&, void* message, qintptr*) override
    {
        struct THierarchyEvent
        {
            uint8_t Kind, Extension;
            uint16_t Number;
            uint32_t Length;
            uint16_t Type, Device;
            uint32_t Time, Flags;
        };
        constexpr int WithoutSender = 0x7f;
        constexpr int HierarchyChanged = 11;
        constexpr uint32_t SlaveAdded = 1 << 2, DeviceEnabled = 1 << 6;
        auto& event = *static_cast<THierarchyEvent*>(message);
        if ((event.Kind & WithoutSender) == XCB_GE_GENERIC && event.Extension == fExtension
            && event.Type == HierarchyChanged && (event.Flags & DeviceEnabled))
            event.Flags |= SlaveAdded;
        return false;
    }

private:
    int fExtension = 0;
};

// When a monitor comes back to Wayland, Qt 6.4 shows all windows again that had none. A dialog then follows its window,
// which stands where none is yet, and is left without a screen: so dialogs go first.
void MoveDialogsFrom(QScreen* gone)
{
    for (QWindow* window : QGuiApplication::topLevelWindows())
        if (window->screen() == gone && window->transientParent())
            window->setScreen(QGuiApplication::primaryScreen());
    for (QWidget* window : QApplication::topLevelWidgets())
        if (window->isVisible() && window->size().isEmpty()) // a message that came meanwhile: it fits the screen
            QCoreApplication::postEvent(window, new QEvent(QEvent::LayoutRequest));
}

// GNOME moves a window from a monitor that has gone when the program agrees. Qt does so only when it draws the window,
// and that waits to be in sight: a dialog would be nowhere, and block all others.
void AgreeToMove()
{
    for (QWindow* window : QGuiApplication::topLevelWindows())
        if (wl_surface* const surface = window->isVisible() && !window->isExposed() ? SurfaceOf(*window) : nullptr)
            wl_surface_commit(surface);
}

// While there is no monitor, KDE calls maximized windows 8192 points wide, and painting one takes gigabytes.
class TSizesWithoutMonitor : public QObject
{
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override
    {
        constexpr int OfNoMonitor = 8192; // what is smaller is meant for one that is just coming back
        if (event->type() != QEvent::Resize || !watched->isWindowType())
            return false;
        const QSize size = static_cast<QResizeEvent*>(event)->size();
        return std::max(size.width(), size.height()) >= OfNoMonitor
            && QGuiApplication::primaryScreen()->geometry().isEmpty();
    }
};

} // namespace

void SurviveDevices(QApplication& application)
{
    QObject::connect(&application, &QGuiApplication::screenRemoved, &application, MoveDialogsFrom);
    application.installEventFilter(new TSizesWithoutMonitor(&application));
    if (QGuiApplication::platformName().startsWith("wayland"))
        QObject::connect(&application, &QGuiApplication::screenRemoved, &application, [&application] {
            for (const int after : { 500, 1000 }) // milliseconds: the desktop asks in between
                QTimer::singleShot(after, &application, AgreeToMove);
        });
    if (QGuiApplication::platformName() == "xcb") {
        static TDevicesOfX devices(application.nativeInterface<QNativeInterface::QX11Application>()->connection());
        application.installNativeEventFilter(&devices);
    }
}
