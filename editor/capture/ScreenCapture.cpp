#include "editor/capture/ScreenCapture.h"

#include "editor/capture/Overlays.h"
#include "editor/capture/SelectionDimensions.h"
#include "suite/settings/FormStorage.h"

#include <QApplication>
#include <QClipboard>
#include <QPainter>
#include <QPointer>
#include <QScopeGuard>
#include <QScopedValueRollback>
#include <QScreen>

namespace {

constexpr int TimeToVanish = 250; // milliseconds, until the desktop has painted what a window covered

const QString PositionText = QStringLiteral("Position the mouse cursor (with the mouse or keyboard arrows) then click "
                                            "the left mouse button %1to capture an image of the the %2.");
const QString BoxText = PositionText.arg("or press the ENTER Key ", "selection");

// The program's windows are away as long as it lives.
class THiddenWindows
{
public:
    explicit THiddenWindows(bool hide)
    {
        for (QWidget* window : hide ? QApplication::topLevelWidgets() : QWidgetList())
            if (window->isVisible() && !window->isMinimized() && window->windowType() != Qt::Popup
                && window->windowType() != Qt::ToolTip && !window->inherits("QSystemTrayIconSys"))
                fWindows.push_back(window);
        for (QWidget* window : fWindows) {
            if (!window->isMaximized() && !window->isFullScreen())
                window->move(window->pos()); // else the desktop would choose another place
            window->hide();
        }
    }
    ~THiddenWindows()
    {
        std::ranges::stable_partition(fWindows, [](const auto& window) { return window && !window->parentWidget(); });
        for (QWidget* window : fWindows)
            if (window)
                window->show();
    }
    bool IsEmpty() const { return fWindows.empty(); }

private:
    std::vector<QPointer<QWidget>> fWindows;
};

// Wayland takes it only from the program that has the keys.
void CopyToClipboard(const QImage& picture)
{
    const auto copy = [picture] { QGuiApplication::clipboard()->setImage(picture); };
    if (PlacesWindows() || QGuiApplication::focusWindow())
        copy();
    else
        QObject::connect(qApp, &QGuiApplication::focusWindowChanged, qApp, copy, Qt::SingleShotConnection);
}

TScreenCapture::TResult UnlessRefused(const QImage& image)
{
    return image.isNull() ? TScreenCapture::TResult() : image;
}

} // namespace

TScreenCapture::TScreenCapture(std::unique_ptr<TDesktop> desktop)
    : fDesktop(std::move(desktop))
{ }

TDesktop& TScreenCapture::Desktop()
{
    if (!fDesktop)
        fDesktop = MakeDesktop();
    return *fDesktop;
}

QScreen& TScreenCapture::Monitor()
{
    const QList<QScreen*> screens = QGuiApplication::screens();
    if (MonitorNum >= 0 && MonitorNum < screens.size())
        return *screens[MonitorNum];
    if (!PlacesWindows() && fAskedFrom) // there nobody knows on which monitor the pointer is
        return *fAskedFrom;
    return **std::ranges::min_element(screens, {}, [pointer = Desktop().Pointer()](const QScreen* screen) {
        const QRect area = PixelsOf(*screen);
        const QPoint nearest(
            std::clamp(pointer.x(), area.left(), area.right()), std::clamp(pointer.y(), area.top(), area.bottom()));
        return (pointer - nearest).manhattanLength();
    });
}

TScreenCapture::TResult TScreenCapture::Capture(const std::function<TResult()>& grab, bool announce)
{
    if (announce && OnBeforeCapture)
        OnBeforeCapture();
    const QScopedValueRollback running(fIsRunning, true);
    if (const QWidget* const window = QApplication::activeWindow())
        fAskedFrom = window->screen();
    const THiddenWindows hidden(Minimize);
    Pause(hidden.IsEmpty() ? Delay : std::max(Delay, TimeToVanish));
    const TResult result = grab();
    if (!result || result->isNull())
        return result;
    fBitmap = result->convertToFormat(QImage::Format_BGR888);
    if (Auto)
        CopyToClipboard(fBitmap);
    if (OnAfterCapture)
        OnAfterCapture();
    ++CaptureCount;
    return fBitmap;
}

void TScreenCapture::NoteActiveWindow(QPoint corner)
{
    Object = Desktop().FactsOf(Desktop().ActiveWindow()).value_or(TWindowFacts()).Bounds.translated(-corner);
}

void TScreenCapture::DrawCursor(QImage& image, QPoint pointer)
{
    const TPointerImage cursor = Desktop().PointerImage();
    if (!image.isNull())
        QPainter(&image).drawImage(pointer - cursor.HotSpot, cursor.Image);
}

TWindowHandle TScreenCapture::WindowOf(const QWidget& control)
{
    const QPoint corner = control.screen()->geometry().topLeft();
    return Desktop().WindowAt(corner + (control.mapToGlobal(QPoint()) - corner) * control.devicePixelRatioF());
}

// ---- At once

TScreenCapture::TResult TScreenCapture::GrabArea(const QRect& area, bool withCursor)
{
    constexpr int CursorRoom = 16;
    NoteActiveWindow(area.topLeft());
    if (area.isEmpty())
        return QImage();
    QImage image = Desktop().Grab(area);
    if (const QPoint pointer = Desktop().Pointer();
        withCursor && area.adjusted(1, 1, -CursorRoom, -CursorRoom).contains(pointer))
        DrawCursor(image, pointer - area.topLeft());
    return UnlessRefused(image);
}

TScreenCapture::TResult TScreenCapture::SpeedCaptureDesktop()
{
    return Capture([&] { return GrabArea(PixelsOf(Monitor()), ShowCursor); });
}

TScreenCapture::TResult TScreenCapture::CaptureWholeDesktop()
{
    return Capture([&] { return GrabArea(WholeDesktop(), ShowCursor); }, false);
}

TScreenCapture::TResult TScreenCapture::CaptureSpecificRegionPure(const QRect& region)
{
    return Capture([&] { return GrabArea(ObjectR = region, false); });
}

TScreenCapture::TResult TScreenCapture::CaptureSpecificRegion(const QRect& region)
{
    Size = region.size();
    return Capture([&] {
        return region.isEmpty() ? QImage()
                                : UnlessRefused(Desktop().Grab(region.translated(PixelsOf(Monitor()).topLeft())));
    });
}

TScreenCapture::TResult TScreenCapture::CaptureActiveWindow()
{
    return Capture([&] {
        const TWindowHandle window = Desktop().ActiveWindow();
        const std::optional<TWindowFacts> facts = Desktop().FactsOf(window);
        QImage image = facts ? Desktop().GrabWindow(window) : QImage();
        if (facts && ShowCursor)
            DrawCursor(image, Desktop().Pointer() - facts->Bounds.topLeft());
        return image;
    });
}

TScreenCapture::TResult TScreenCapture::CaptureObjectByHWND(
    TWindowHandle window, QString& scrapeText, bool onlyGrabClient)
{
    return Capture([&] {
        const std::optional<TWindowFacts> facts = Desktop().FactsOf(window);
        if (!facts)
            return QImage();
        scrapeText = facts->Text;
        return Desktop().Grab(ObjectR = onlyGrabClient ? facts->Client : facts->Bounds);
    });
}

TScreenCapture::TResult TScreenCapture::CaptureObjectByTControlp(const QWidget& control, QString& scrapeText)
{
    return CaptureObjectByHWND(WindowOf(control), scrapeText, false);
}

// ---- Where the user points

bool TScreenCapture::Execute(TCaptureOverlay& overlay, const QString& info) const
{
    overlay.ShowHint = ShowHint;
    if (ShowInfoDialog)
        overlay.ShowInfo(info);
    return overlay.Execute();
}

TScreenCapture::TResult TScreenCapture::CaptureDesktop()
{
    if (!ShowCursor)
        return SpeedCaptureDesktop();
    return Capture([&]() -> TResult {
        TCaptureOverlay overlay(Desktop(), Monitor());
        NoteActiveWindow(overlay.Monitor.topLeft());
        if (!Execute(overlay, PositionText.arg("", "desktop and the cursor")))
            return {};
        Pause(Delay);
        QImage image = overlay.Frozen;
        DrawCursor(image, Desktop().Pointer() - overlay.Monitor.topLeft());
        return image;
    });
}

TScreenCapture::TResult TScreenCapture::CaptureObject()
{
    return Capture([&]() -> TResult {
        TCaptureObjectForm overlay(Desktop(), Monitor());
        if (!Execute(overlay,
                "Position the mouse cursor then click the left mouse button to capture an image of the selected "
                "object."))
            return {};
        Pause(TimeToVanish);
        const auto facts = Desktop().FactsOf(Desktop().WindowAt(overlay.Monitor.topLeft() + overlay.Clicked()));
        return facts ? overlay.Frozen.copy((ObjectR = facts->Bounds).translated(-overlay.Monitor.topLeft())) : QImage();
    });
}

TScreenCapture::TResult TScreenCapture::CaptureSelection()
{
    return Capture([&]() -> TResult {
        TCaptureRectForm overlay(Desktop(), Monitor());
        NoteActiveWindow({});
        if (!Execute(overlay,
                "Click the left mouse button and hold the left mouse button down and position the selection with the "
                "mouse by dragging a rectangle, then release the left mouse button to capture an image of the "
                "selection."))
            return {};
        ObjectR = overlay.Band();
        Object.translate(-overlay.Monitor.topLeft() - ObjectR.topLeft());
        return overlay.RectBitmap();
    });
}

TScreenCapture::TResult TScreenCapture::CapturePolygon()
{
    return Capture([&]() -> TResult {
        TCaptureFreehandForm overlay(Desktop(), *QGuiApplication::primaryScreen());
        if (!Execute(
                overlay, "Position the mouse to select a polygon area to capture then release the left mouse button."))
            return {};
        return overlay.CutOut();
    });
}

// Without a size the user is asked for one, after the screen is frozen.
TScreenCapture::TResult TScreenCapture::PlaceBox(QScreen& monitor, std::optional<QSize> size, const QString& info)
{
    TCaptureSpecificRectForm overlay(Desktop(), monitor);
    if (!size && !(size = AskSelectionDimensions(nullptr)))
        return {};
    overlay.SetCaptureSize(Size = *size);
    if (!Execute(overlay, info))
        return {};
    ObjectR = overlay.Band();
    return overlay.RectBitmap();
}

TScreenCapture::TResult TScreenCapture::CaptureIconOf(int side)
{
    return Capture([&] { return PlaceBox(*QGuiApplication::primaryScreen(), QSize(side, side), BoxText); });
}

TScreenCapture::TResult TScreenCapture::CaptureSpecificSize(QSize size)
{
    return Capture([&] { return PlaceBox(Monitor(), size, PositionText.arg("", "selection")); });
}

TScreenCapture::TResult TScreenCapture::CaptureSpecificSizeSelection()
{
    return Capture([&] { return PlaceBox(Monitor(), {}, BoxText); });
}

// ---- Scrolling

TWindowHandle TScreenCapture::LetUserPicksWindowHandle()
{
    TCaptureObjectForm overlay(Desktop(), Monitor());
    if (!overlay.Execute())
        return 0;
    Pause(TimeToVanish);
    return Desktop().WindowAt(overlay.Monitor.topLeft() + overlay.Clicked());
}

TScreenCapture::TResult TScreenCapture::CaptureObjectByHWND_AutoScroll(
    TWindowHandle window, TScrollMode mode, const QString& exceptions)
{
    Delay = std::max(Delay, 1000);
    return Capture([&]() -> TResult {
        window = window ? window : LetUserPicksWindowHandle();
        const std::optional<TWindowFacts> facts = Desktop().FactsOf(window);
        if (!facts)
            return QImage();
        const TWindowException rule = CalcWindowExceptions(facts->ClassName, exceptions);
        ObjectR = rule.Index >= 0 ? facts->Bounds - rule.Insets : facts->Client;
        if (ObjectR.isEmpty()) {
            ++CaptureCount;
            return {};
        }
        const QScopeGuard back([this, pointer = Desktop().Pointer()] { Desktop().MovePointer(pointer); });
        Desktop().Activate(window);
        Pause(TimeToVanish);
        return CaptureScrolling(Desktop(), ObjectR, rule.Mode.value_or(mode), rule.StopOnNoChange);
    });
}

TScreenCapture::TResult TScreenCapture::CaptureObjectByTControlp_AutoScroll(
    const QWidget& control, TScrollMode mode, const QString& exceptions)
{
    return CaptureObjectByHWND_AutoScroll(WindowOf(control), mode, exceptions);
}
