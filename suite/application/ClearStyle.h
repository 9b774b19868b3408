// A style with what it lacks to be read easily: edges and separators that can be seen, and icons that
// are clearly faded or stand out from a selection.
#pragma once

#include <QProxyStyle>

class TClearStyle : public QProxyStyle
{
public:
    explicit TClearStyle(const QString& base);

    void drawPrimitive(
        PrimitiveElement element, const QStyleOption* option, QPainter* painter, const QWidget* widget) const override;
    void drawControl(
        ControlElement element, const QStyleOption* option, QPainter* painter, const QWidget* widget) const override;
    void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
        const QWidget* widget) const override;
    QPixmap generatedIconPixmap(QIcon::Mode mode, const QPixmap& pixmap, const QStyleOption* option) const override;
    QIcon standardIcon(StandardPixmap name, const QStyleOption* option, const QWidget* widget) const override;
    using QProxyStyle::polish;
    void polish(QWidget* widget) override;
    void polish(QPalette& palette) override;
    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override;
    int styleHint(
        StyleHint hint, const QStyleOption* option, const QWidget* widget, QStyleHintReturn* result) const override;

private:
    bool NeedsEdges(const QPalette& palette) const;
    void Outline(const QStyleOption& option, QPainter& painter, qreal rounding, int alpha) const;
    void MarkFocus(const QStyleOption& option, QPainter& painter, int inset) const;

    bool fLacksEdges; // Fusion draws them darker than their surroundings, however dark these are
};
