// How a selection looks on the screen: a moving line in two colours around it, and on request the rest dimmed. It is
// found from the pixels that are shown, so its cost depends on the view's size and not on the image's.
#pragma once

#include "imaging/bitmap/Pixels.h"

#include <QImage>
#include <QTransform>

#include <vector>

class QPainter;
class QPainterPath;
class TIEMask;

struct TIESelectionStyle
{
    TColor Color1 = clWhite;
    TColor Color2 = clBlack;
    bool MarkOuter = false;
    TColor GripBorder = clBlack;
    TColor GripFill = clWhite;
    int GripSize = 5; // from its middle to its edge, in logical pixels
    bool ExtendedGrips = true; // on the sides too
};

class TIESelectionOutline
{
public:
    const TIESelectionStyle& Style() const { return fStyle; }
    void SetStyle(const TIESelectionStyle& style);
    void Forget() { fView = {}; } // the mask has changed
    void Advance() { ++fPhase; }
    QRect Area() const { return fArea; } // of the screen, where the line was painted last

    // The painter's units, `view` and `page` are pixels of the screen; nothing beyond the page is dimmed.
    void Paint(QPainter& painter, const TIEMask& mask, const QTransform& toScreen, QSize view, const QRect& page);
    void PaintLine(QPainter& painter, const QPainterPath& path) const;
    void DimAround(QPainter& painter, const QPainterPath& path, const QRectF& page) const;

private:
    void Trace(const TIEMask& mask, const QRect& page);
    QImage Stripes() const;

    TIESelectionStyle fStyle;
    int fPhase = 0;
    QTransform fToScreen;
    QSize fView;
    QRect fArea;
    QImage fOverlay; // of the area
    std::vector<QPoint> fLine; // in the overlay
};

QColor IEScreenColor(TColor color); // also of a system colour
