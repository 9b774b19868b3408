#include "imaging/drawing/Canvas.h"

#include "imaging/processing/pixels/TwoColors.h"
#include "tests/support/Pictures.h"

namespace {

constexpr TColor Red = 0x0000FF;

TIEBitmap White(int width, int height)
{
    TIEBitmap bitmap;
    EXPECT_TRUE(bitmap.Allocate(width, height, ie24RGB, clWhite));
    return bitmap;
}

} // namespace

TEST(Canvas, DrawsOnEveryFormatAndKeepsWhatItDoesNotTouch)
{
    for (int format = ie1g; format < IEPixelFormatCount; ++format) {
        SCOPED_TRACE(IEPixelFormatName(TIEPixelFormat(format)));
        TIEBitmap bitmap;
        EXPECT_TRUE(bitmap.Allocate(32, 32, TIEPixelFormat(format), clWhite));
        if (format != ie8p && format != ie32f)
            std::memset(bitmap.Scanline(1), 0x5B, 2); // doesn't survive a way through 8-bit colour
        const TIEBitmap before = bitmap;
        TIECanvas canvas(bitmap);
        canvas.Brush.Color = clBlack;
        canvas.Ellipse({ 2, 4, 28, 26 });
        canvas.PolygonD(TIEDPointArray { { 31, 0 }, { 31, 31 }, { 0, 31 } });
        EXPECT_EQ(bitmap.PixelFormat(), format);
        EXPECT_LT(bitmap.GetPixels(12, 12).g, 40);
        EXPECT_EQ(std::memcmp(bitmap.Scanline(1), before.Scanline(1), 2), 0);
    }
}

TEST(Canvas, WritesAlphaOnRequestAndKeepsToItsRectangle)
{
    for (const TIEPixelFormat format : { ie24RGB, ie32RGB, ie48RGB })
        for (const bool writeAlpha : { false, true }) {
            TIEBitmap bitmap;
            EXPECT_TRUE(bitmap.Allocate(8, 8, format, clWhite, 0));
            TIECanvas canvas(bitmap, true, writeAlpha, { 0, 0, 4, 8 });
            canvas.Brush = { .Color = Red, .Transparency = 128 };
            canvas.FillRect({ 0, 0, 8, 8 });
            EXPECT_EQ(AlphaAt(bitmap, 3, 3), writeAlpha ? 128 : 0);
            EXPECT_EQ(bitmap.GetPixels(3, 3).r, 255);
            EXPECT_EQ(bitmap.GetPixels(3, 3).g, writeAlpha ? 0 : 127); // nothing of what was invisible mixes in
            EXPECT_EQ(bitmap.GetPixels(4, 3), TColor2TRGB(clWhite));
        }
}

TEST(Canvas, ReachesTheFarEndOfAVeryWideImage)
{
    TIEBitmap bitmap = White(40000, 4);
    TIECanvas canvas(bitmap);
    canvas.Pen = { .Color = Red, .Width = 2 };
    canvas.DrawLine({ 0, 2 }, { 40000, 2 });
    for (const int x : { 0, 2047, 2048, 39999 })
        EXPECT_EQ(bitmap.GetPixels(x, 1), TColor2TRGB(Red)) << x;
}

TEST(Canvas, AScribbleLooksAsItsLinesDo)
{
    TIEDPointArray points;
    for (int i = 0; i < 3000; ++i)
        points.push_back({ double(i * 37 % 60), double(i * 53 % 50) });
    const auto draw = [](std::span<const TDPoint> some, TIEBitmap& bitmap) {
        TIECanvas canvas(bitmap);
        canvas.Transform = QTransform::fromTranslate(20, 10).scale(2, 2);
        canvas.Pen = { .Color = Red, .Width = 2 };
        canvas.DrawLinesPath(some, false);
    };
    TIEBitmap whole = White(160, 120), parts = White(160, 120);
    const size_t few = 150; // of which pieces are drawn in the usual way
    draw(std::span(points).first(few), whole);
    for (size_t i = 0; i + 1 < few; ++i)
        draw(std::span(points).subspan(i, 2), parts);
    EXPECT_EQ(whole.GetPixels(5, 5), TColor2TRGB(clWhite));
    int differ = 0;
    for (int y = 0; y < 120; ++y)
        for (int x = 0; x < 160; ++x)
            differ += std::abs(whole.GetPixels(x, y).g - parts.GetPixels(x, y).g) > 96;
    EXPECT_LT(differ, 160 * 120 / 100);
    draw(points, whole);
    EXPECT_EQ(whole.GetPixels(80, 60), TColor2TRGB(Red));
}

TEST(Canvas, SixteenGradientsDiffer)
{
    QList<QImage> seen;
    for (int direction = gpgNone; direction <= gpgBottomRight; ++direction) {
        TIEBitmap bitmap = White(9, 9);
        TIECanvas(bitmap).GradientFillRect({ 0, 0, 9, 9 }, clBlack, Red, TIEGDIPlusGradient(direction));
        EXPECT_FALSE(seen.contains(bitmap.ToQImage())) << direction;
        seen.append(bitmap.ToQImage().copy());
    }
}

TEST(Canvas, TextIsWhereItWasMeasured)
{
    for (const bool smooth : { true, false }) {
        TIEBitmap bitmap = White(200, 200);
        TIECanvas canvas(bitmap, smooth);
        canvas.Font.SetSize(24);
        const QSize size = canvas.TextExtent("HHHH");
        canvas.DrawText("HHHH", QPointF(100, 20), 90);
        TRGB first, second;
        EXPECT_EQ(bool(IEGetTwoColorBitmap(bitmap, first, second)), !smooth);
        const QRect ink = bitmap.AutoCrop(0, false);
        EXPECT_TRUE(QRect(100 - size.height(), 20, size.height(), size.width()).contains(ink));
        EXPECT_GT(ink.height(), size.width() * 0.85);
    }
}

TEST(Canvas, TextWrapsAndShrinksIntoItsBox)
{
    const QString text = "a good many words for so small a box";
    TIEBitmap bitmap = White(200, 200);
    TIECanvas canvas(bitmap);
    const QSize line = canvas.AdvancedDrawText(text, {}, {}, true);
    EXPECT_EQ(line, canvas.TextExtent(text));
    EXPECT_GE(canvas.AdvancedDrawText(text, { 0, 0, 80, 0 }, { .WordWrap = true }, true).height(), 3 * line.height());
    EXPECT_TRUE(bitmap.IsBlank());
    canvas.AdvancedDrawText(text, { 50, 50, 80, 40 }, { .WordWrap = true, .AutoShrink = true, .Clip = false });
    const QRect ink = bitmap.AutoCrop(0, false);
    EXPECT_TRUE(QRect(49, 49, 82, 42).contains(ink));
    EXPECT_GT(ink.width(), 50);
}
