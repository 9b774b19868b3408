// A text broken into lines, with its top left corner at the origin.
#pragma once

#include "imaging/drawing/Styles.h"

#include <QPainterPath>
#include <QTextLayout>

class TIETextBlock
{
public:
    // With a `wrapWidth` lines are broken between words, and within a word that is too long alone.
    TIETextBlock(const QString& text, const QFont& font, TIEAlignment alignment = iejLeft, double wrapWidth = 0);

    QSizeF Size() const { return fSize; } // as wide as the longest line
    QFont Font() const { return fLayout.font(); }
    struct TLine
    {
        QString Text;
        QPointF Start; // on the base line
        double Width;
    };
    std::vector<TLine> Lines() const;
    bool BreaksWords() const;
    QRectF InkBounds() const; // with room for what letters overhang
    QPainterPath Outline() const;
    void Draw(QPainter& painter) const; // in the pen's colour

private:
    void BreakLines(double width, bool wrap, Qt::Alignment alignment);

    QTextLayout fLayout;
    QSizeF fSize;
};
