// Operations that write text into the image.
#include "imaging/processing/engine/Proc.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/drawing/Canvas.h"
#include "imaging/processing/pixels/HiddenColors.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <vector>

namespace {

int Resolved(int coordinate, int imageSide, int textSide)
{
    switch (coordinate) {
    case TZidarUdProc::TextAtMargin:
        return imageSide / 20;
    case TZidarUdProc::TextCentered:
        return (imageSide - textSide) / 2;
    case TZidarUdProc::TextAtFarMargin:
        return imageSide - textSide - imageSide / 20;
    case TZidarUdProc::TextAtFarEdge:
        return imageSide - textSide;
    default:
        return coordinate;
    }
}

QPoint Resolved(QPoint at, const TIEBitmap& bitmap, QSize text)
{
    return { Resolved(at.x(), bitmap.Width(), text.width()), Resolved(at.y(), bitmap.Height(), text.height()) };
}

TFont FontOf(const QString& name, int size, TColor color, TFontStyles styles)
{
    TFont font = { .Color = color, .Style = styles };
    if (!name.isEmpty())
        font.Name = name;
    if (size >= 1)
        font.SetSize(size);
    return font;
}

void EnlargeFor(const QRect& text, TIEBitmap& bitmap, TColor background)
{
    const int width = bitmap.Width(), height = bitmap.Height();
    if (bitmap.IsEmpty() || (text.right() < width && text.bottom() < height))
        return;
    std::vector<uint8_t> alpha(static_cast<size_t>(width));
    bitmap.CopyAlphaRow(0, alpha.data());
    if (!bitmap.Resize(std::max(width, std::max(width, text.width()) + text.x()),
            std::max(height, std::max(height, text.height()) + text.y()), background, alpha[0]))
        IERaiseNoMemory();
}

} // namespace

QRect TZidarUdProc::InternalTextOut(const QRect& rect, const QString& text, const TFont& font, int angle,
    bool antiAlias, bool autoEnlarge, bool measureOnly)
{
    if (autoEnlarge && !measureOnly)
        CheckNotChannel();
    QRect taken;
    const auto write = [&](TIEBitmap& bitmap, const TIEArea&) {
        TIECanvas canvas(bitmap, antiAlias);
        canvas.Font = font;
        const QRectF turned = QTransform().rotate(-angle).mapRect(QRectF({}, canvas.TextExtent(text)));
        const QSize size(IETrunc(turned.width()), IETrunc(turned.height()));
        taken = { Resolved(rect.topLeft(), bitmap, size), size };
        if (measureOnly)
            return;
        if (autoEnlarge)
            EnlargeFor(taken, bitmap, Background());
        TIEHiddenColors hidden(bitmap, font.Color);
        if (rect.isEmpty()) // no box: letters may overhang
            canvas.DrawText(text, taken.topLeft() - turned.topLeft(), -angle);
        else
            canvas.DrawText(text, QRectF(taken.topLeft(), rect.size()), -angle);
        hidden.PutBack();
    };
    ProcessSelection("Insert Text", ieopInsertText, {}, write, false);
    return taken;
}

QRect TZidarUdProc::TextOut(
    int x, int y, const QString& text, const TFont& font, int angle, bool antiAlias, bool autoEnlarge, bool measureOnly)
{
    return InternalTextOut({ x, y, 0, 0 }, text, font, angle, antiAlias, autoEnlarge, measureOnly);
}

QRect TZidarUdProc::TextOut(int x, int y, const QString& text, const QString& fontName, int fontSize, TColor fontColor,
    TFontStyles fontStyles, int angle, bool antiAlias, bool autoEnlarge, bool measureOnly)
{
    return TextOut(
        x, y, text, FontOf(fontName, fontSize, fontColor, fontStyles), angle, antiAlias, autoEnlarge, measureOnly);
}

QRect TZidarUdProc::TextOut(const QRect& rect, const QString& text, const TFont& font, int angle, bool measureOnly)
{
    return InternalTextOut(rect, text, font, angle, true, false, measureOnly);
}

QRect TZidarUdProc::TextOut(const QRect& rect, const QString& text, const QString& fontName, int fontSize,
    TColor fontColor, TFontStyles fontStyles, int angle, bool measureOnly)
{
    return TextOut(rect, text, FontOf(fontName, fontSize, fontColor, fontStyles), angle, measureOnly);
}

QSize TZidarUdProc::TextOutEx(int x, int y, int width, int height, const QString& text, const TFont& font,
    const TIETextFrame& frame, bool antiAlias, bool calculateOnly)
{
    TIETextFrame clockwise = frame;
    clockwise.TextAngle = -frame.TextAngle;
    QSize size;
    const auto write = [&](TIEBitmap& bitmap, const TIEArea&) {
        TIECanvas canvas(bitmap, antiAlias);
        canvas.Font = font;
        size = canvas.AdvancedDrawText(text, QRectF(0, 0, width, height), clockwise, true);
        if (!calculateOnly)
            canvas.AdvancedDrawText(text, QRectF(Resolved({ x, y }, bitmap, size), QSizeF(width, height)), clockwise);
    };
    ProcessSelection("Insert Text", ieopInsertText, {}, write, false);
    return size;
}
