#pragma once

#include "imaging/documents/svg/SvgElements.h"

#include <QPainter>

// What elements are drawn on. Those that fade as one are put together on a sheet first, or they would show through each
// other.
class TIESVGCanvas
{
public:
    explicit TIESVGCanvas(QPainter& page)
        : fPage(page)
    { }

    // False where no sheet is needed, or can be had: then all in it fades by itself.
    [[nodiscard]] bool OpenSheet(const TIESVGElement& element);
    void CloseSheet(double opacity, const TProgressRec& progress);

    QRect Area() const { return fPage.viewport(); }
    QPainter& PainterFor(const QRectF& pixels); // that are about to change

private:
    struct TSheet
    {
        QImage Image;
        QPainter Painter; // ends before the image does
        QRect Used = {};
    };
    QPainter& fPage;
    std::deque<TSheet> fSheets; // kept for the next ones
    size_t fOpen = 0;
};

// Draws a drawable element. Raises EIEException for one that can't be read.
void IESVGRenderTag(const TIESVGElement& element, TIESVGCanvas& canvas);

bool IESVGIsWithinReach(const QRectF& pixels); // what lies farther out comes from a damaged file
