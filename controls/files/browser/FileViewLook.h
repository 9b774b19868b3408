// What the folder tree and the lists have alike: their colours, and how their folders open.
#pragma once

#include <QColor>

class QPainter;
class QPoint;
class QRect;
class QWidget;

// An invalid colour is the style's. Texts, background and the selection's fill are in the view's palette.
struct TFileViewColors
{
    QColor CompressedText;
    QColor ExpandMark;
    QColor HighlightBorder;
    QColor DropTargetFill, DropTargetBorder;
    QColor BandFill, BandBorder; // of the selection rectangle
    QColor TreeLine;
    QColor HotTrack;
    bool BlendedBand = true; // else dotted

    bool operator==(const TFileViewColors&) const = default;
};

struct TFolderExpanding
{
    bool Animated = false;
    bool OnFocus = false; // a folder is open while the selection is on it or in it
    bool ScrollsToChildren = false;
};

struct TItemState
{
    bool Selected = false;
    bool Current = false;
    bool Hot = false; // under the mouse
    bool DropTarget = false;
    bool Compressed = false;
};

QColor ColorOr(const QColor& chosen, const QColor& otherwise);
QColor WithAlpha(QColor color, int alpha);

// Paints the ground of an item, and gives the painter the pen and font of its texts. The strong colour lies only
// under `texts`, so that icons stay visible, and only in the view that the keys go to.
void PaintItemState(QPainter& painter, const QWidget& view, const TFileViewColors& colors, TItemState state,
    const QRect& item, const QRect& texts, int rounding = 0);
void PaintExpandMark(QPainter& painter, const QWidget& view, const TFileViewColors& colors, QPoint center, bool open);
