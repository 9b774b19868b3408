#include "editor/capture/ScreenCapture.h"
#include "controls/commands/InnerLoop.h"
#include "editor/capture/Overlays.h"
#include "editor/capture/PortalDesktop.h"
#include "editor/capture/X11Desktop.h"

#include <QtDBus>
#include <QtTest>

#include <xcb/xcb.h>

namespace {

// Each pixel tells its place.
QImage Places(const QRect& area)
{
    QImage image(area.size(), QImage::Format_RGB32);
    for (int y = 0; y < area.height(); ++y)
        for (int x = 0; x < area.width(); ++x)
            image.setPixel(x, y, 0xFF000000 | uint(area.y() + y) << 12 | uint(area.x() + x));
    return image;
}

struct TPlacesDesktop : TDesktop
{
    QImage Grab(const QRect& area) override { return Places(area); }
    QPoint Pointer() override { return Place; }
    TPointerImage PointerImage() override { return { Places({ 0, 0, 3, 3 }), { 1, 1 } }; }

    QPoint Place = { 50, 60 };
};

class ScreenCapture : public testing::Test
{
protected:
    ScreenCapture() { Capture.Delay = -5; }

    void User(const std::function<void(QWidget*)>& act)
    {
        QObject::connect(&fUser, &QTimer::timeout, [this, act] {
            if (QWidget* overlay = QApplication::activeModalWidget()) {
                fUser.disconnect();
                act(overlay);
            }
        });
        fUser.start(1);
    }
    static bool Shows(const TScreenCapture::TResult& result, const QRect& area)
    {
        return result && result->convertToFormat(QImage::Format_RGB32) == Places(area);
    }

    TPlacesDesktop* Desktop = new TPlacesDesktop;
    TScreenCapture Capture { std::unique_ptr<TDesktop>(Desktop) };

private:
    QTimer fUser;
};

TEST_F(ScreenCapture, HidesTheWindowsCopiesAndDrawsTheCursorWhereItHasRoom)
{
    QWidget window;
    window.show();
    Capture.ShowCursor = true;
    Capture.OnAfterCapture = [&] { EXPECT_FALSE(window.isVisible()); };
    EXPECT_EQ(Capture.SpeedCaptureDesktop()->pixel(49, 59), 0xFF000000);
    EXPECT_EQ(QGuiApplication::clipboard()->image().size(), WholeDesktop().size());
    Desktop->Place = { WholeDesktop().width() - 16, 60 };
    EXPECT_TRUE(Shows(Capture.CaptureWholeDesktop(), WholeDesktop()));
    EXPECT_EQ(Capture.CaptureCount, 2);

    Capture.OnAfterCapture = [] { throw std::runtime_error("failed"); };
    EXPECT_THROW(Capture.CaptureSpecificRegion({ 10, 20, 30, 40 }), std::runtime_error);
    EXPECT_TRUE(window.isVisible());
}

TEST_F(ScreenCapture, OverlaysCutWhatTheUserShows)
{
    User([](QWidget* overlay) {
        QTest::mousePress(overlay, Qt::LeftButton, {}, { 90, 70 });
        QTest::mouseMove(overlay, { 10, 20 });
        QTest::keyClick(overlay, Qt::Key_Right);
        QTest::mouseRelease(overlay, Qt::LeftButton, {}, { 11, 20 });
    });
    EXPECT_TRUE(Shows(Capture.CaptureSelection(), { 11, 20, 80, 50 }));
    User([](QWidget* overlay) {
        overlay->resize(overlay->size() / 2); // as where a desktop tells wrongly how large the monitor is
        QTest::mousePress(overlay, Qt::LeftButton, {}, { 45, 35 });
        QTest::mouseMove(overlay, { 5, 10 });
        QTest::mouseRelease(overlay, Qt::LeftButton, {}, { 5, 10 });
    });
    EXPECT_TRUE(Shows(Capture.CaptureSelection(), { 10, 20, 80, 50 }));
    User([](QWidget* overlay) {
        QTest::keyClick(overlay, Qt::Key_Up);
        QTest::keyClick(overlay, Qt::Key_Return);
    });
    EXPECT_TRUE(Shows(Capture.CaptureSpecificSize({ 24, 24 }), { 50, 59, 24, 24 }));

    User([](QWidget* overlay) { QTest::mouseClick(overlay, Qt::LeftButton, {}, { 5, 5 }); });
    EXPECT_EQ(Capture.CaptureSelection(), QImage());
    User([](QWidget* overlay) { QTest::keyClick(overlay, Qt::Key_Escape); });
    EXPECT_FALSE(Capture.CapturePolygon());
    EXPECT_EQ(QGuiApplication::clipboard()->image().size(), QSize(24, 24));
}

// Gives two pixels for each that the screen is thought to have.
class TPortal : public QObject
{
    Q_OBJECT
    Q_CLASSINFO("D-Bus Interface", "org.freedesktop.portal.Screenshot")
public:
    enum TAnswer { Picture, Error, Nothing, End };

    explicit TPortal(QDBusConnection bus)
        : fBus(std::move(bus))
    {
        fBus.registerObject("/org/freedesktop/portal/desktop", this, QDBusConnection::ExportAllSlots);
        fBus.registerService(Name);
    }

    TAnswer Answer = Picture;
    const QTemporaryDir Folder;

public Q_SLOTS:
    QDBusObjectPath Screenshot(const QString&, const QVariantMap& options, const QDBusMessage& call)
    {
        const QString request = "/org/freedesktop/portal/desktop/request/" + call.service().mid(1).replace('.', '_')
            + '/' + options["handle_token"].toString();
        if (Answer == End)
            fBus.unregisterService(Name);
        if (Answer == Picture || Answer == Error) {
            const QString path = Folder.filePath("screen.png");
            Places({ QPoint(), 2 * WholeDesktop().size() }).save(path);
            QDBusMessage response = QDBusMessage::createSignal(request, "org.freedesktop.portal.Request", "Response");
            response << (Answer == Error ? 2U : 0U) << QVariantMap { { "uri", QUrl::fromLocalFile(path).toString() } };
            fBus.send(response);
        }
        return QDBusObjectPath(request);
    }

private:
    const QString Name = "org.freedesktop.portal.Desktop";
    QDBusConnection fBus;
};

TEST(PortalDesktop, GivesAllPixelsAndNeverKeepsTheWindowsHidden)
{
    QProcess bus;
    bus.start("dbus-daemon", { "--session", "--nofork", "--print-address" });
    ASSERT_TRUE(bus.waitForReadyRead(60000));
    const QByteArray address = bus.readLine().trimmed();
    qputenv("DBUS_SESSION_BUS_ADDRESS", address);
    TPortal portal(QDBusConnection::connectToBus(address, "portal"));
    QWidget window;
    window.show();
    TScreenCapture capture(MakePortalDesktop());
    capture.Delay = 0;
    EXPECT_EQ(capture.CaptureSpecificRegion({ 10, 20, 30, 40 })->convertToFormat(QImage::Format_RGB32),
        Places({ 20, 40, 60, 80 }));
    EXPECT_TRUE(QDir(portal.Folder.path()).isEmpty());

    portal.Answer = TPortal::Nothing; // another start of the program stops it
    QTimer::singleShot(1000, [] { TInnerLoop::EndInnermost(); });
    EXPECT_FALSE(capture.CaptureWholeDesktop());
    EXPECT_TRUE(window.isVisible());
    for (const auto answer : { TPortal::Error, TPortal::End }) {
        portal.Answer = answer;
        EXPECT_THROW(capture.CaptureWholeDesktop(), std::runtime_error);
        EXPECT_TRUE(window.isVisible());
    }
    QDBusConnection::disconnectFromBus("portal");
    bus.terminate();
    bus.waitForFinished();
}

// A window with a bar above and below and a scroll bar, which only the arrow keys scroll.
struct TScrollingDesktop : TDesktop
{
    QImage Grab(const QRect& area) override
    {
        QImage image(area.size(), QImage::Format_RGB32);
        image.fill(Qt::gray);
        QPainter painter(&image);
        painter.drawImage(0, 10, Places({ Offset, QSize(140, 80) }));
        painter.fillRect(140, 10 + Offset.y() / 2, 10, 9, Qt::red);
        return image;
    }
    void Scroll(TDesktopInput input, Qt::Orientation orientation, int steps) override
    {
        if (input == diArrow && orientation == Qt::Vertical)
            Offset.setY(std::clamp(Offset.y() + steps * 45, 0, 100));
        else if (input == diArrow)
            Offset.setX(std::clamp(Offset.x() + steps * 45, 0, 30));
    }

    QPoint Offset = { 30, 45 };
};

TEST(ScrollingCapture, JoinsAllOfTheContentAndScrollsBack)
{
    TScrollingDesktop desktop;
    const QImage all = CaptureScrolling(desktop, { 0, 0, 150, 100 }, smDefault, true);
    ASSERT_EQ(all.size(), QSize(180, 200));
    EXPECT_EQ(all.copy(0, 10, 170, 180), Places({ 0, 0, 170, 180 }));
    EXPECT_EQ(desktop.Offset, QPoint(30, 45));
}

TEST(ScrollingCapture, TheFirstLineOfItsClassCounts)
{
    const QString lines = "list;9;9;9;9\nList;1\nList;1;2;3;4;x;bylines sendkeys;blankstop\nList;5;6;7;8\nOdd;1;x;3;4";
    const TWindowException rule = CalcWindowExceptions("List", lines);
    EXPECT_TRUE(
        rule.Index == 2 && rule.Insets == QMargins(1, 2, 3, 4) && rule.Mode == smSendKeys && rule.StopOnNoChange);
    EXPECT_EQ(CalcWindowExceptions("Other", lines).Index, -1);
    EXPECT_THROW(CalcWindowExceptions("Odd", lines), std::runtime_error);
}

TEST(X11Desktop, FindsWindowsAndSeesThemUnderOthers)
{
    QProcess server;
    server.start("Xvfb", { "-displayfd", "1", "-screen", "0", "200x100x24" });
    ASSERT_TRUE(server.waitForReadyRead(60000));
    const QByteArray display = ':' + server.readLine().trimmed();
    xcb_connection_t* link = xcb_connect(display, nullptr);
    const auto makeWindow = [&](int16_t x, uint32_t color) {
        const xcb_window_t window = xcb_generate_id(link);
        xcb_create_window(link, 0, window, xcb_setup_roots_iterator(xcb_get_setup(link)).data->root, x, 10, 50, 40, 0,
            XCB_WINDOW_CLASS_INPUT_OUTPUT, 0, XCB_CW_BACK_PIXEL, &color);
        std::free(xcb_request_check(link, xcb_map_window_checked(link, window)));
        return window;
    };
    const xcb_window_t below = makeWindow(20, 0xFF0000), above = makeWindow(40, 0x0000FF);
    {
        const auto desktop = MakeX11Desktop(display);
        EXPECT_EQ(desktop->WindowAt({ 45, 20 }), above);
        EXPECT_EQ(desktop->FactsOf(below)->Client, QRect(20, 10, 50, 40));
        EXPECT_FALSE(desktop->FactsOf(above + 9));
        EXPECT_EQ(desktop->Grab({ -10, 0, 100, 50 }).pixel(55, 20), 0xFF0000FF);
        EXPECT_EQ(desktop->GrabWindow(below).pixel(45, 20), 0xFFFF0000);
        // With a shadow of its own, 1 to 4 wide at the left, right, top and bottom.
        constexpr char Name[] = "_GTK_FRAME_EXTENTS";
        auto* const atom = xcb_intern_atom_reply(link, xcb_intern_atom(link, false, sizeof(Name) - 1, Name), nullptr);
        const std::array<uint32_t, 4> shadow { 1, 2, 3, 4 };
        std::free(xcb_request_check(link,
            xcb_change_property_checked(
                link, XCB_PROP_MODE_REPLACE, below, atom->atom, XCB_ATOM_CARDINAL, 32, 4, shadow.data())));
        std::free(atom);
        EXPECT_EQ(desktop->FactsOf(below)->Bounds, QRect(21, 13, 47, 33));
        EXPECT_EQ(desktop->GrabWindow(below).size(), QSize(47, 33));
        desktop->MovePointer({ 7, 8 });
        EXPECT_EQ(desktop->Pointer(), QPoint(7, 8));
        EXPECT_FALSE(desktop->PointerImage().Image.isNull());
    }
    xcb_disconnect(link);
    server.terminate();
    server.waitForFinished();
}

} // namespace

#include "ScreenCaptureTest.moc"
