// The canvas's text.
#include "imaging/drawing/Canvas.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/drawing/TextBlock.h"

#include <QFontMetricsF>
#include <QPainter>

#include <cmath>

namespace {

QSize Whole(QSizeF size)
{
    constexpr double Noise = 1e-6;
    return { IETrunc(std::ceil(size.width() - Noise)), IETrunc(std::ceil(size.height() - Noise)) };
}

double ShareBefore(TIEAlignment alignment)
{
    return alignment == iejRight ? 1 : alignment == iejCenter ? 0.5 : 0;
}

double ShareBefore(TIELayout layout)
{
    return layout == ielBottom ? 1 : layout == ielCenter ? 0.5 : 0;
}

QRectF Turned(const TIETextBlock& block, double angle)
{
    return QTransform().rotate(angle).mapRect(QRectF({}, block.Size()));
}

// Puts the box around the turned text into `area`.
QTransform Place(const TIETextBlock& block, double angle, const QRectF& area, TIEAlignment alignment, TIELayout layout)
{
    const QRectF turned = Turned(block, angle);
    return QTransform::fromTranslate(area.x() + (area.width() - turned.width()) * ShareBefore(alignment) - turned.x(),
        area.y() + (area.height() - turned.height()) * ShareBefore(layout) - turned.y())
        .rotate(angle);
}

// A text that is laid out for the room it has; a side of 0 is no limit.
struct TTextFit
{
    const QString& Text;
    const TIETextFrame& Frame;
    QSizeF Room;

    TIETextBlock Block(const QFont& font) const
    {
        const bool isUpright = std::abs(std::remainder(Frame.TextAngle, 180)) <= 45;
        return { Text, font, Frame.TextAlign, !Frame.WordWrap ? 0 : isUpright ? Room.width() : Room.height() };
    }

    bool Fits(const QFont& font) const
    {
        const TIETextBlock block = Block(font);
        const QRectF turned = Turned(block, Frame.TextAngle);
        const auto isWithin = [](double size, double room) { return room == 0 || size <= room + 0.5; };
        return isWithin(turned.width(), Room.width()) && isWithin(turned.height(), Room.height())
            && !block.BreaksWords();
    }

    QFont Shrunk(QFont font) const
    {
        if (Fits(font))
            return font;
        int fitting = 1, tooLarge = font.pixelSize();
        while (tooLarge - fitting > 1) {
            font.setPixelSize((fitting + tooLarge) / 2);
            (Fits(font) ? fitting : tooLarge) = font.pixelSize();
        }
        font.setPixelSize(fitting);
        return font;
    }
};

} // namespace

QFont TIECanvas::DeviceFont() const
{
    QFont font = Font.ToQFont();
    if (!AntiAlias)
        font.setStyleStrategy(QFont::NoAntialias);
    return font;
}

QSize TIECanvas::TextExtent(const QString& text) const
{
    return Whole(TIETextBlock(text, DeviceFont()).Size());
}

double TIECanvas::TextAscent() const
{
    return QFontMetricsF(DeviceFont()).ascent();
}

void TIECanvas::DrawBlock(
    const TIETextBlock& block, const QTransform& place, const TIECanvasTextStyling& styling, const QRectF& clip)
{
    const TIEPen border = { styling.BorderColor, double(styling.BorderWidth), 255, iepsSolid, styling.BorderLineJoin };
    const TIEBrush fill = { Font.Color, styling.FillTransparency1, styling.FillGradient, styling.FillColor2,
        styling.FillTransparency2 };
    const bool isPlain = !border.IsVisible() && fill.Gradient == gpgNone;
    const QPainterPath outline = isPlain ? QPainterPath() : block.Outline();
    const double reach = border.Reach();
    Paint(place.mapRect(block.InkBounds().adjusted(-reach, -reach, reach, reach)), [&](QPainter& painter) {
        if (!clip.isNull())
            painter.setClipRect(clip, Qt::IntersectClip);
        painter.setTransform(place, true);
        if (isPlain) {
            painter.setPen(IEQColor(fill.Color, fill.Transparency));
            block.Draw(painter);
        } else {
            painter.setPen(border.ToQPen());
            painter.setBrush(fill.ToQBrush(outline.boundingRect()));
            painter.drawPath(outline);
        }
    });
}

void TIECanvas::DrawText(const QString& text, QPointF at, double angle, TIEAlignment alignment)
{
    const TIETextBlock block(text, DeviceFont(), alignment);
    const double before = block.Size().width() * ShareBefore(alignment);
    DrawBlock(block, QTransform::fromTranslate(at.x(), at.y()).rotate(angle).translate(-before, 0), {}, {});
}

void TIECanvas::DrawText(const QString& text, const QRectF& box, double angle)
{
    const TIETextBlock block(text, DeviceFont());
    DrawBlock(block, Place(block, angle, box, iejLeft, ielTop), {}, box);
}

void TIECanvas::LayOutText(const QString& text, QRectF box, const TIETextFrame& frame, const TTakeText& take) const
{
    const QRectF share = IEShapeTextArea(frame.Shape);
    const double lines =
        (frame.Border.IsVisible() ? frame.Border.Width : 0) + std::max(frame.Styling.BorderWidth, 0) / 2.0;
    const QSizeF inset = frame.Margin + QSizeF(lines, lines);
    const auto roomOf = [](double side, double part, double margin) {
        return side > 0 ? std::max(side * part - 2 * margin, 1.0) : 0;
    };
    const TTextFit fit = { text, frame,
        { roomOf(box.width(), share.width(), inset.width()), roomOf(box.height(), share.height(), inset.height()) } };
    const TIETextBlock block = fit.Block(frame.AutoShrink ? fit.Shrunk(DeviceFont()) : DeviceFont());

    const QSizeF needed = Turned(block, frame.TextAngle).size() + 2 * inset;
    const QSize natural = Whole({ needed.width() / share.width(), needed.height() / share.height() });
    box.setSize(
        { box.width() > 0 ? box.width() : natural.width(), box.height() > 0 ? box.height() : natural.height() });
    const QRectF area = IEFitTransform({ 0, 0, 1, 1 }, box)
                            .mapRect(share)
                            .adjusted(inset.width(), inset.height(), -inset.width(), -inset.height())
                            .translated(frame.TextOffset);
    take(block, Place(block, frame.TextAngle, area, frame.TextAlign, frame.TextLayout), box);
}

QSize TIECanvas::AdvancedDrawText(const QString& text, QRectF box, const TIETextFrame& frame, bool calculateOnly)
{
    LayOutText(text, box, frame, [&](const TIETextBlock& block, const QTransform& place, const QRectF& whole) {
        box = whole;
        if (calculateOnly)
            return;
        TIECanvas framing = *this;
        framing.Pen = frame.Border;
        framing.Brush = frame.Fill;
        framing.DrawShape(frame.Shape, box);
        DrawBlock(block, place, frame.Styling, frame.Clip ? box : QRectF());
    });
    return Whole(box.size());
}
