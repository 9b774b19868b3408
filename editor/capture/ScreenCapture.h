// Takes pictures of the screen. Every capture hides the program's windows if asked to, waits, grabs, and copies the
// picture to the clipboard if asked to. Places are pixels of the screen.
#pragma once

#include "editor/capture/ScrollingCapture.h"

#include <QPointer>

#include <functional>

class QWidget;
class TCaptureOverlay;

class TScreenCapture
{
public:
    using TResult = std::optional<QImage>; // of 24 bits; nothing: cancelled; null: nothing was there to capture

    explicit TScreenCapture(std::unique_ptr<TDesktop> desktop = {}); // without one, the session's on first use

    bool Auto = true; // to the clipboard
    int Delay = 500; // milliseconds
    bool Minimize = true;
    bool ShowHint = true;
    bool ShowCursor = false;
    bool ShowInfoDialog = false;
    int MonitorNum = -1; // none of the monitors: that with the pointer, or on Wayland with the window in use
    std::function<void()> OnBeforeCapture, OnAfterCapture;
    static bool IsRunning() { return fIsRunning; } // no window may come into the picture
    static QString Version() { return QStringLiteral("6.0"); }

    // ---- Of the last capture
    const QImage& Bitmap() const { return fBitmap; }
    QRect Object; // the active window, counted from the picture's corner
    QRect ObjectR; // what was captured
    QSize Size = { 32, 32 }; // of the box
    int CaptureCount = 0;
    void ResetCaptureCount() { CaptureCount = 0; }

    // ---- At once. Those of windows need a desktop that shows them.
    bool SeesWindows() { return Desktop().SeesWindows(); }
    TResult SpeedCaptureDesktop();
    TResult CaptureWholeDesktop();
    TResult CaptureActiveWindow();
    TResult CaptureObjectByHWND(TWindowHandle window, QString& scrapeText, bool onlyGrabClient);
    TResult CaptureObjectByTControlp(const QWidget& control, QString& scrapeText);
    TResult CaptureSpecificRegionPure(const QRect& region);
    TResult CaptureSpecificRegion(const QRect& region); // counted from the monitor's corner

    // ---- Where the user points
    TResult CaptureDesktop(); // asks only for the cursor's place, with ShowCursor
    TResult CaptureObject();
    TResult CaptureSelection();
    TResult CapturePolygon();
    TResult CaptureSmallIcon() { return CaptureIconOf(16); }
    TResult CaptureIcon() { return CaptureIconOf(32); }
    TResult CaptureLargeIcon() { return CaptureIconOf(48); }
    TResult CaptureSpecificSize(QSize size);
    TResult CaptureSpecificSizeSelection();

    // ---- All that a window can scroll to. Without a window the user picks one. Delay stays at 1000 or more.
    TResult CaptureObjectByHWND_AutoScroll(TWindowHandle window, TScrollMode mode, const QString& exceptions);
    TResult CaptureObjectByTControlp_AutoScroll(const QWidget& control, TScrollMode mode, const QString& exceptions);
    TWindowHandle LetUserPicksWindowHandle();

private:
    TDesktop& Desktop();
    QScreen& Monitor();
    TResult Capture(const std::function<TResult()>& grab, bool announce = true);
    TResult GrabArea(const QRect& area, bool withCursor);
    TResult CaptureIconOf(int side);
    TResult PlaceBox(QScreen& monitor, std::optional<QSize> size, const QString& info);
    bool Execute(TCaptureOverlay& overlay, const QString& info) const;
    void NoteActiveWindow(QPoint corner);
    void DrawCursor(QImage& image, QPoint pointer);
    TWindowHandle WindowOf(const QWidget& control);

    static inline bool fIsRunning = false;
    std::unique_ptr<TDesktop> fDesktop;
    QImage fBitmap;
    QPointer<QScreen> fAskedFrom; // the monitor with the window that was in use
};
