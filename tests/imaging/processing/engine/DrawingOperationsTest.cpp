#include "tests/imaging/processing/engine/EveryOperation.h"

#include "imaging/drawing/Canvas.h"
#include "imaging/processing/fills/Fill.h"
#include "tests/support/Colors.h"
#include "tests/support/Pictures.h"

namespace {

using enum TReach;

const TEveryOperation DrawingOperations = {
    { "Fill", Selection, [](auto& proc) { proc.Fill(Red); } },
    { "FillTranslucent", Selection, [](auto& proc) { proc.Fill(Red, 0.5); } },
    { "GradientFill", Selection, [](auto& proc) { proc.GradientFill(Red, Blue, gdVertical, iewMiddle); }, Directed },
    { "GradientFillFromCorner", Selection, [](auto& proc) { proc.GradientFill(Red, Blue, gpgTopLeft); }, Directed },
    { "AlphaFill", Selection, [](auto& proc) { proc.AlphaFill(9); }, Uncovers },
    { "AlphaGradient", Selection, [](auto& proc) { proc.AlphaFill(0, 255, gdHorizontal); }, Directed | Uncovers },
    { "TextOut", WholeImage, [](auto& proc) { proc.TextOut(2, 2, "Text", TFont(), 30, true, true); }, Directed },
    { "TextOutEx", WholeImage, [](auto& proc) { proc.TextOutEx(0, 0, 0, 0, "Text", {}, { .Fill = {} }); }, Directed },
};

TIEBitmap White(int width, int height, TIEPixelFormat format = ie24RGB)
{
    TIEBitmap bitmap;
    EXPECT_TRUE(bitmap.Allocate(width, height, format, clWhite));
    return bitmap;
}

} // namespace

TEST(Fills, Values)
{
    TIEBitmap bitmap = White(3, 41);
    TZidarUdProc proc(bitmap);
    proc.Fill(clBlack, 0.5);
    EXPECT_EQ(bitmap.GetPixels(2, 40).g, 127);
    proc.GradientFill(Red, Blue, gpgVertical);
    EXPECT_EQ(bitmap.GetPixels(0, 0), TColor2TRGB(Red));
    EXPECT_EQ(bitmap.GetPixels(1, 20), (TRGB { 128, 0, 128 }));
    EXPECT_EQ(bitmap.GetPixels(2, 40), TColor2TRGB(Blue));
    proc.AlphaFill(0, 200, gdHorizontal, iewStart);
    EXPECT_EQ(AlphaAt(bitmap, 1, 7), 50);

    bitmap = White(9, 2, ie1g);
    proc.Fill(0xFFFF00);
    EXPECT_EQ(bitmap.GetPixels(8, 1), TColor2TRGB(clBlack));
    proc.Fill(0x000001);
    EXPECT_EQ(bitmap.GetPixels(8, 1), TColor2TRGB(clWhite));
}

TEST(TextOut, StaysInTheBoxItAnswers)
{
    for (const int angle : { 0, 30, 90, 200 }) {
        TIEBitmap bitmap = White(200, 200);
        TZidarUdProc proc(bitmap);
        const QRect measured = proc.TextOut(-902, -903, "HELLO", "", 20, Red, fsBold, angle, true, false, true);
        proc.TextOut({ 0, 0, 99, 99 }, "HELLO", {}, angle, true);
        EXPECT_TRUE(bitmap.IsBlank());
        EXPECT_EQ(proc.TextOut(-902, -903, "HELLO", "", 20, Red, fsBold, angle), measured);
        EXPECT_EQ(measured.topLeft(), QPoint((200 - measured.width()) / 2, 190 - measured.height()));
        EXPECT_TRUE(measured.contains(bitmap.AutoCrop(0, false))) << angle;
    }
}

TEST(TextOut, EnlargesOnlyWhereNeededAndNeverCuts)
{
    TIEBitmap bitmap = White(100, 120);
    TZidarUdProc proc(bitmap);
    const TFont font = { .Height = 50 };
    proc.TextOut(0, 0, "x", font, 0, true, true);
    EXPECT_EQ(bitmap.Height(), 120);
    proc.TextOut(-10, 100, "x", font, 0, true, true);
    EXPECT_EQ(QSize(bitmap.Width(), bitmap.Height()), QSize(100, 220));
}
