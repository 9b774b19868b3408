#include "imaging/layers/TextLayer.h"

TIETextLayer::TIETextLayer()
    : TIELayerWith(ielkText)
{
    SetRect({ 0, 0, 200, 50 });
}

QString TIETextLayer::ShownText() const
{
    return RulerMode == iermLabel ? RulerText(ResizedWidth) + QStringLiteral(" × ") + RulerText(ResizedHeight) : Text;
}

TIETextFrame TIETextLayer::Frame(double zoom) const
{
    return { .TextAlign = Alignment,
        .TextLayout = Layout,
        .Styling = TextStyling,
        .Shape = BorderShape,
        .Border = BorderPen(zoom),
        .Fill = FillBrush(),
        .Margin = { HorzMargin, VertMargin },
        .TextOffset = { TextOffsetX, TextOffsetY },
        .WordWrap = WordWrap,
        .AutoShrink = TextOverflow == ietoShrink,
        .Clip = TextOverflow != ietoOverflow };
}

TIETextFrame TIETextLayer::InnerFrame(double zoom) const
{
    TIETextFrame frame = Frame(zoom);
    if (frame.Border.IsVisible())
        frame.Margin += QSizeF(frame.Border.Width, frame.Border.Width);
    frame.Border.Color = frame.Fill.Color = clNone;
    return frame;
}

QSize TIETextLayer::SizeOfText(double width, double zoom) const
{
    TIETextFrame frame = Frame(zoom);
    frame.AutoShrink = false;
    TIECanvas measure;
    measure.Font = ShownFont(Font, zoom);
    return measure.AdvancedDrawText(ShownText(), { 0, 0, width, 0 }, frame, true).expandedTo({ 1, 1 });
}

void TIETextLayer::SizeToText()
{
    const QSize size = SizeOfText(0);
    SetRect({ QPointF(PosX, PosY), MaxWidth > 0 && size.width() > MaxWidth ? SizeOfText(MaxWidth) : size });
}

void TIETextLayer::Update()
{
    if (AutoSize && RulerMode == iermNone)
        SizeToText();
}

void TIETextLayer::SetRotation(double degrees)
{
    BorderRotate += degrees - Rotate;
    Rotate = degrees;
}

double TIETextLayer::PreferredAspectRatio() const
{
    const QSizeF size = SizeOfText(0);
    return OriginalAspectRatio > 0 ? OriginalAspectRatio : size.width() / size.height();
}

QTransform TIETextLayer::BorderTransform(double zoom) const
{
    const QPointF middle = Rect().center();
    const double more = (Rotate - BorderRotate) * (Flip == fdNone ? 1 : -1);
    return Transform(zoom).translate(middle.x(), middle.y()).rotate(more).translate(-middle.x(), -middle.y());
}

QRectF TIETextLayer::ContentBounds(double zoom) const
{
    QRectF text = Rect();
    if (TextOverflow == ietoOverflow) { // to whichever side
        const QSizeF size = SizeOfText(WordWrap ? ResizedWidth : 0, zoom);
        const double moreX = std::max(size.width() - text.width(), 0.0),
                     moreY = std::max(size.height() - text.height(), 0.0);
        text |= text.adjusted(Alignment == iejLeft ? 0 : -moreX, Layout == ielTop ? 0 : -moreY, moreX, moreY)
                    .translated(TextOffsetX, TextOffsetY);
    }
    return Transform(zoom).mapRect(text) | BorderTransform(zoom).mapRect(Rect());
}

void TIETextLayer::DrawContent(TIECanvas& canvas, const TIELayerScene& scene) const
{
    if (Rect().isEmpty())
        return;
    const QTransform ofText = std::exchange(canvas.Transform, BorderTransform(scene.Zoom));
    canvas.DrawShape(BorderShape, Rect());
    canvas.Transform = ofText;
    canvas.Font = ShownFont(Font, scene.Zoom);
    canvas.AdvancedDrawText(ShownText(), Rect(), InnerFrame(scene.Zoom));
}
