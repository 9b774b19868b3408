// The whole content of another program's window: it is scrolled by made-up input, and the pictures are joined.
#pragma once

#include "editor/capture/Desktop.h"

#include <QMargins>

enum TScrollMode : int { smDefault, smByLines, smSendKeys, smWheel };

// What a line "class;left;top;right;bottom;extras" asks for the windows of a class. An inset "s" is a scroll bar.
struct TWindowException
{
    int Index = -1; // of the first line that matches
    QMargins Insets;
    std::optional<TScrollMode> Mode; // by the extras "bylines" and "sendkeys"
    bool StopOnNoChange = false; // "blankstop"
};
TWindowException CalcWindowExceptions(const QString& className, const QString& exceptions); // throws for a bad inset

// Tries the modes in turn from the given one. One screenful when none scrolls it, or the result would be too large.
// The window is left about where it was scrolled to.
QImage CaptureScrolling(TDesktop& desktop, const QRect& area, TScrollMode mode, bool stopOnNoChange);
