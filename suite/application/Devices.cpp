#include "suite/application/Devices.h"

#include <QAbstractNativeEventFilter>
#include <QApplication>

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

} // namespace

void SurviveDevices(QApplication& application)
{
    if (QGuiApplication::platformName() == "xcb") {
        static TDevicesOfX devices(application.nativeInterface<QNativeInterface::QX11Application>()->connection());
        application.installNativeEventFilter(&devices);
    }
}
