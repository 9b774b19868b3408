#include "imaging/processing/analysis/Compare.h"
#include "imaging/processing/analysis/Histogram.h"
#include "imaging/processing/analysis/MagicWand.h"
#include "imaging/processing/engine/Proc.h"
#include "imaging/processing/tone/ColorCurve.h"
#include "imaging/view/View.h"
#include "tests/support/Colors.h"
#include "tests/support/Pictures.h"

TEST(Statistics, CountWhatIsSelected)
{
    TIEView view;
    EXPECT_TRUE(view.CurrentBitmap().Allocate(40, 30, ie48RGB, Red));
    view.SelectEllipse(10, 5, 29, 24);
    TZidarUdProc& proc = view.Proc();
    proc.SetBackground(Green);
    proc.ClearSel();
    EXPECT_EQ(TRGB2TColor(proc.CalcAverageRGB()), Green);
    EXPECT_EQ(TRGB2TColor(proc.CalcAverageRGB(100)), Green);
    const uint32_t inside = proc.GetHistogram(hkHue).at(120).Hue;
    EXPECT_NEAR(inside, 314, 25);
    const TIEHistogram histogram = proc.GetHistogram(hkGray | hkRed);
    EXPECT_EQ(std::tuple(histogram[181].Gray, histogram[0].R, histogram[255].G), std::tuple(inside, inside, 0u));

    view.Deselect();
    const double share = inside / 1200.0;
    EXPECT_NEAR(proc.CalcStdDev(), 255 * std::sqrt(share * (1 - share)) * 2 / 3, 1e-9);
    EXPECT_EQ(TRGB2TColor(proc.CalcAverageRGB(TZidarUdProc::BorderSamples)), Red);
    TRGB palette[4];
    EXPECT_EQ(proc.CalcImagePalette(palette, 4), 2);
    EXPECT_EQ(TRGB2TColor(palette[2]), clWhite);
    EXPECT_EQ(view.CurrentBitmap().PixelFormat(), ie48RGB);
}

TEST(Statistics, LeaveHiddenColorsOut)
{
    TIEBitmap picture;
    EXPECT_TRUE(picture.Allocate(4, 2, ie24RGB, Red));
    picture.FillRect(0, 0, 1, 1, Green);
    picture.AlphaFillRect(0, 0, 1, 1, 0);
    TZidarUdProc proc(picture);
    const TIEHistogram histogram = proc.GetHistogram(hkRed | hkGreen);
    EXPECT_EQ(std::pair(histogram[255].R, histogram[255].G), std::pair(4u, 0u));
    EXPECT_EQ(IECurveHistograms(picture)[ieccGreen][0], 4);
    EXPECT_EQ(TRGB2TColor(proc.CalcAverageRGB()), Red);
    EXPECT_EQ(proc.CalcImageNumColors(), 1);
}

TEST(Statistics, DominantColours)
{
    TIEBitmap bitmap;
    EXPECT_TRUE(bitmap.Allocate(4, 2, ie24RGB, Green));
    bitmap.FillRect(0, 0, 0, 1, Red); // as many as blue, whose remainder is lower
    bitmap.FillRect(1, 0, 1, 1, Blue);
    TZidarUdProc proc(bitmap);
    TColor color = 0, list[4];
    EXPECT_EQ(proc.GetDominantColor(color, std::array { Green }), 25);
    EXPECT_EQ(color, Blue);
    EXPECT_EQ(proc.GetDominantColor(list, 4), 3);
    EXPECT_EQ(std::to_array(list), (std::array { Green, Blue, Red, clNone }));
    EXPECT_EQ(proc.GetDominantColor(list, 4, 127), 0);
    EXPECT_EQ(proc.GetDominantColor(color, std::array { Red, Green, Blue }), -1);
    EXPECT_EQ(color, clBlack);
}

TEST(Statistics, Comparison)
{
    TIEBitmap black(100, 50), other(100, 50), map;
    other.Fill(clWhite);
    TZidarUdProc proc(black);
    for (const double coverage : { 1.0, 0.3, 1e-9, 0.0, 7.0 })
        EXPECT_NEAR(proc.CompareWith(other, nullptr, false, coverage, iecwColorMetric), 0, 1e-6);
    other.Fill(IEMakeColor(51, 51, 51));
    EXPECT_NEAR(proc.CompareWith(other, &map, false, 0.25), 0.8, 1e-9);
    EXPECT_EQ(QByteArray::fromRawData(map.Scanline<char>(7), 5).toHex(), "33ffffff33");
    other.Fill(IEMakeColor(0, 1, 4));
    TIEImageEquality errors;
    EXPECT_FALSE(proc.ComputeImageEquality(other, errors));
    EXPECT_EQ(std::tuple(errors.PAE.Min, errors.PAE.Max, errors.MSE.Max), std::tuple(0, 4, 16));
    EXPECT_NEAR(errors.PSNR.Max, 48.13, 0.01);
    EXPECT_TRUE(proc.ComputeImageEquality(black, errors));
}

TEST(Statistics, ComparisonLooksAtTransparentPixelsOnWhite)
{
    TIEBitmap picture = NoisyPicture(9, 7, ie24RGB, true), clear = picture, white(9, 7);
    white.Fill(clWhite);
    clear.AlphaFillRect(0, 0, 8, 6, 0);
    for (const TIECompareMethod method : { iecwGrayScale, iecwColorMetric }) {
        EXPECT_EQ(TZidarUdProc(picture).CompareWith(picture, nullptr, true, 1, method), 1);
        EXPECT_EQ(TZidarUdProc(clear).CompareWith(white, nullptr, true, 1, method), 1);
        EXPECT_LT(TZidarUdProc(picture).CompareWith(white, nullptr, true, 1, method), 0.9);
    }
}

TEST(Statistics, HiddenData)
{
    TIEBitmap bitmap;
    EXPECT_TRUE(bitmap.Allocate(10, 10, ie24RGB, clWhite));
    TZidarUdProc proc(bitmap);
    ASSERT_EQ(proc.GetHiddenDataSpace(), 29);
    EXPECT_EQ(proc.WriteHiddenText(QByteArray(30, 'x')), 0);
    EXPECT_TRUE(bitmap.IsBlank());
    EXPECT_EQ(proc.WriteHiddenText("a\xFF"), 2);
    EXPECT_EQ(QByteArray::fromRawData(bitmap.Scanline<char>(1) + 1, 4).toHex(), "fefefffe"); // the length begins
    char first[2] = {};
    EXPECT_EQ(proc.ReadHiddenData(first, 1), 2);
    EXPECT_STREQ(first, "a");
    EXPECT_EQ(proc.ReadHiddenText(), "a\xFF");
    bitmap.Scanline(1)[7] |= 1; // 32 more than there is room for
    EXPECT_EQ(proc.ReadHiddenText(), "");
    proc.WriteHiddenText("b");
    EXPECT_EQ(proc.WriteHiddenData(nullptr, -1), -1);
    EXPECT_EQ(proc.ReadHiddenData(nullptr, 0), 0);
}

TEST(Statistics, MagicWand)
{
    TIEBitmap bitmap;
    EXPECT_TRUE(bitmap.Allocate(12, 12, ie8p, clWhite));
    bitmap.FillRect(2, 3, 7, 8, Red);
    bitmap.FillRect(8, 9, 9, 9, Red); // touches by a corner only
    const auto chosen = [&](const auto& choose) {
        TIEMask mask;
        mask.AllocateBits(12, 12, 1);
        choose(mask);
        return mask.Bounds();
    };
    EXPECT_EQ(chosen([&](TIEMask& mask) { IEMagicWandFill(bitmap, 4, 4, false, 0, mask, 1); }), QRect(2, 3, 6, 6));
    EXPECT_EQ(chosen([&](TIEMask& mask) { IEMagicWandFill(bitmap, 4, 4, true, 0, mask, 1); }), QRect(1, 2, 8, 8));
    EXPECT_EQ(chosen([&](TIEMask& mask) { IEMagicWandGlobal(bitmap, 4, 4, 0, mask, 1); }), QRect(2, 3, 8, 7));
    EXPECT_TRUE(IEMagicWandPolygon(bitmap, 2, 3, false, 10, 5).empty()); // the seed is far from the disc's average
    std::vector<QPoint> outline = IEMagicWandPolygon(bitmap, 4, 4, false, 0);
    outline.erase(std::unique(outline.begin(), outline.end()), outline.end());
    EXPECT_EQ(outline, (std::vector<QPoint> { { 2, 3 }, { 8, 3 }, { 8, 9 }, { 2, 9 }, { 2, 3 } }));

    for (const TIEPixelFormat format : { ie8p, ie24RGB, ie32RGB }) { // hidden colours don't count
        bitmap.SetPixelFormat(format);
        bitmap.AlphaFillRect(0, 0, 11, 5, 0);
        EXPECT_EQ(chosen([&](TIEMask& mask) { IEMagicWandFill(bitmap, 4, 4, false, 0, mask, 1); }), QRect(0, 0, 12, 6));
        EXPECT_EQ(chosen([&](TIEMask& mask) { IEMagicWandFill(bitmap, 4, 7, false, 0, mask, 1); }), QRect(2, 6, 6, 3));
        EXPECT_EQ(chosen([&](TIEMask& mask) { IEMagicWandGlobal(bitmap, 0, 9, 0, mask, 1); }), QRect(0, 6, 12, 6));
    }
}
