// What the left mouse button does in an image view. A view has one of each tool, which keeps its settings there:
//
//     view.SetMouseInteractGeneral(miScroll); // for the presses that the tool doesn't take
//     view.SetMouseTool(&view.Tool<TMyTool>());
#pragma once

#include "imaging/bitmap/Rounding.h"

#include <QCursor>
#include <QObject>

#include <cmath>
#include <optional>

class QKeyEvent;
class QPainter;
class TZidarUdView;

// Where the pointer is. In the last two, (0, 0) is the corner of the first pixel.
struct TIEPointer
{
    QPointF View; // logical pixels
    QPointF Page; // where the layers lie
    QPointF Bitmap; // of the current layer, however that is moved, scaled or turned
    Qt::KeyboardModifiers Modifiers;

    QPoint Pixel() const { return { IETrunc(std::floor(Bitmap.x())), IETrunc(std::floor(Bitmap.y())) }; }
};

class TIEMouseTool : public QObject
{
public:
    explicit TIEMouseTool(TZidarUdView& view)
        : fView(view)
    { }

    // True begins a drag, which ends with Release or Cancel. Meanwhile no shortcut of the window works.
    [[nodiscard]] virtual bool Press(const TIEPointer& at) = 0;
    virtual void Drag(const TIEPointer&) { } // also when the view scrolls under the pointer, or a modifier changes
    virtual void Release(const TIEPointer&) { }
    // Whatever was begun is given up: by Esc during a drag, or because another tool is chosen.
    virtual void Cancel() { }
    [[nodiscard]] virtual bool DoubleClick(const TIEPointer&) { return false; } // false: it is just the next press
    virtual void Hover(const TIEPointer&) { } // a move outside of a drag
    virtual void Leave() { } // the pointer has left the view

    virtual bool WantsKey(const QKeyEvent&) const { return false; } // ahead of the window's shortcuts
    virtual void Key(const QKeyEvent&) { }

    virtual std::optional<QCursor> Cursor(const TIEPointer&) const { return {}; } // none: the view's
    // Over the picture, in logical pixels of the view. viewport()->update() asks for it and costs little.
    virtual void Paint(QPainter&) const { }
    virtual bool ScrollsAtEdges() const { return true; } // when a drag leaves the view

protected:
    TZidarUdView& fView;
};
