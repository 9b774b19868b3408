// List items with a drawn sample, and the combo boxes that are made of them.
#pragma once

#include "imaging/drawing/Canvas.h"

#include <QComboBox>

// Each fills the item with the painter's brush, and writes with its font and pen.
void IEDrawShapeItem(
    QPainter& painter, const QRect& rect, bool enabled, TIEShape shape, TColor color, bool showCaption);
void IEDrawGradientBar(QPainter& painter, const QRect& rect, bool enabled, TIEGDIPlusGradient direction,
    TColor fromColor, TColor toColor, const QString& text);
void IEDrawLineEndItem(QPainter& painter, const QRect& rect, bool enabled, TIELineEndShape endShape, TColor lineColor,
    TColor fillColor, bool showCaption, bool atLeft);
void IEDrawImageListItem(QPainter& painter, const QRect& rect, bool enabled, const QString& text,
    const QList<QImage>& imageList, int imageIndex);

void IEFillNumberCombo(QComboBox& comboBox, int count); // "1" to the count
void IEPadComboItems(QComboBox& comboBox, int minCount); // with empty ones
void IETileGraphic(QPainter& painter, int width, int height, const QImage& graphic);

// A combo box whose items, and the chosen one, are drawn by a function. The index is the value's ordinal.
class TDrawnComboBox : public QComboBox
{
public:
    using TDrawItem = std::function<void(QPainter& painter, const QRect& rect, bool enabled, int index)>;
    TDrawnComboBox(const QStringList& captions, TDrawItem draw, QWidget* parent = nullptr);
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    TDrawItem fDraw;
};

class TShapeComboBox : public TDrawnComboBox
{
public:
    explicit TShapeComboBox(QWidget* parent = nullptr);
};

class TGradientComboBox : public TDrawnComboBox
{
public:
    explicit TGradientComboBox(QWidget* parent = nullptr);
    void SetColors(TColor from, TColor to); // clNone: one that stands in

private:
    TColor fFrom = clNone, fTo = clNone;
};

class TLineEndComboBox : public TDrawnComboBox
{
public:
    explicit TLineEndComboBox(bool atLeft, QWidget* parent = nullptr);
};
