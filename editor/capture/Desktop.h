// What a capture needs of the window system. Places are pixels of the screen on the desktop of all monitors.
#pragma once

#include <QImage>

#include <memory>
#include <optional>

class QScreen;

using TWindowHandle = uint32_t; // 0: none

struct TWindowFacts
{
    QRect Bounds; // with its frame
    QRect Client;
    QString Text, ClassName;
};

struct TPointerImage
{
    QImage Image;
    QPoint HotSpot;
};

enum TDesktopInput : uint8_t { diWheel, diArrow, diPage }; // a notch, or a key

// This one only sees the screens.
class TDesktop
{
public:
    virtual ~TDesktop() = default;

    virtual QImage Grab(const QRect& area); // black outside the monitors; null when the user doesn't allow it
    virtual QPoint Pointer();
    virtual void MovePointer(QPoint /*place*/) { }
    virtual TPointerImage PointerImage() { return {}; }

    virtual bool SeesWindows() const { return false; } // those of other programs
    virtual TWindowHandle ActiveWindow() { return 0; }
    virtual TWindowHandle WindowAt(QPoint /*place*/) { return 0; } // the innermost
    virtual std::optional<TWindowFacts> FactsOf(TWindowHandle) { return {}; }
    virtual QImage GrabWindow(TWindowHandle) { return {}; } // its bounds, also where it is covered
    virtual void Activate(TWindowHandle) { }
    virtual void Scroll(TDesktopInput, Qt::Orientation, int /*steps*/) { } // positive: down or right
};

bool IsUnderWayland(); // where no program sees the windows of others
std::unique_ptr<TDesktop> MakeDesktop(); // for the window system that the program runs on

QRect PixelsOf(const QScreen& screen);
QRect WholeDesktop();
void Pause(int milliseconds); // windows are painted meanwhile, but take no input
