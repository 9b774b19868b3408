#include "imaging/processing/geometry/Rotate.h"

#include "imaging/bitmap/Bitmap.h"

#include <cmath>
#include <vector>

namespace {

constexpr TIEAntialiasMode Modes[] = { ierNone, ierFast, ierBilinear, ierBicubic };

std::vector<uint8_t> AlphaRow(const TIEBitmap& bitmap, int y)
{
    std::vector<uint8_t> alpha(static_cast<size_t>(bitmap.Width()));
    bitmap.CopyAlphaRow(y, alpha.data());
    return alpha;
}

} // namespace

TEST(Rotate, QuarterTurnsAreExactInEveryFormatAndModeAndCarryTheAlpha)
{
    constexpr int Width = 75, Height = 70;
    for (int format = ie1g; format < IEPixelFormatCount; ++format) {
        TIEBitmap original(Width, Height, TIEPixelFormat(format));
        original.SetPaletteUsed(0);
        for (int y = 0; y < Height; ++y)
            for (int x = 0; x < Width; ++x) {
                const auto level = uint8_t((x * 31 + y * 17) % 101 < 50 ? 255 : (x + y) % 40);
                original.SetPixels(x, y, { level, level, level });
            }
        original.AlphaFillRect(2, 1, 2, 1, 77);
        for (const TIEAntialiasMode mode : Modes)
            for (const double angle : { 90.0, -270.0, 180.0, -90.0, 270.0, 450.0 }) {
                TIEBitmap turned(original);
                IERotateEx(turned, angle, mode, clBlack);
                const int quarters = int(std::lrint(angle / 90)) & 3;
                ASSERT_EQ(turned.Width(), quarters % 2 ? Height : Width);
                ASSERT_EQ(turned.PixelFormat(), format);
                for (int y = 0; y < Height; ++y)
                    for (int x = 0; x < Width; ++x) {
                        const int toX = quarters == 1 ? y : quarters == 2 ? Width - 1 - x : Height - 1 - y;
                        const int toY = quarters == 1 ? Width - 1 - x : quarters == 2 ? Height - 1 - y : x;
                        ASSERT_EQ(turned.GetPixels(toX, toY), original.GetPixels(x, y))
                            << IEPixelFormatName(TIEPixelFormat(format)) << ' ' << angle << ' ' << x << ' ' << y;
                        if (x == 2 && y == 1) {
                            ASSERT_EQ(AlphaRow(turned, toY)[size_t(toX)], 77);
                        }
                    }
            }
    }
}

TEST(Rotate, AnyAngleTurnsCounterClockwiseAroundTheCenterAndLeavesTheCornersToTheBackground)
{
    for (const TIEPixelFormat format : { ie1g, ie8g, ie8p, ie24RGB, ie48RGB, ie32RGB })
        for (const TIEAntialiasMode mode : Modes)
            for (const double angle : { 30.0, -20.0, 45.0, 46.0, 100.5, 200.0, -135.0 }) {
                // A white square on the right of a black image.
                TIEBitmap bitmap(301, 201, format);
                bitmap.SetPaletteUsed(0);
                bitmap.Fill(clBlack);
                bitmap.FillRect(240, 90, 260, 110, clWhite);
                IERotateEx(bitmap, angle, mode, clNone);
                const double theta = angle * M_PI / 180;
                const int x = int(std::lrint((bitmap.Width() - 1) / 2.0 + 100 * std::cos(theta)));
                const int y = int(std::lrint((bitmap.Height() - 1) / 2.0 - 100 * std::sin(theta)));
                SCOPED_TRACE(
                    IEPixelFormatName(format) + (" mode " + std::to_string(mode)) + " angle " + std::to_string(angle));
                EXPECT_EQ(bitmap.PixelFormat(), format);
                EXPECT_EQ(bitmap.GetPixels(x, y).r, 255);
                EXPECT_EQ(bitmap.GetPixels(bitmap.Width() / 2, bitmap.Height() / 2).r, 0);
                EXPECT_EQ(AlphaRow(bitmap, 1)[1], 0);
                EXPECT_EQ(AlphaRow(bitmap, bitmap.Height() - 2).back(), 0);
                EXPECT_EQ(AlphaRow(bitmap, y)[size_t(x)], 255);

                TIEBitmap opaque(60, 40, format);
                opaque.SetPaletteUsed(0);
                opaque.Fill(clBlack);
                IERotateEx(opaque, angle, mode, clWhite);
                EXPECT_EQ(opaque.GetPixels(0, 0).r, 255);
                EXPECT_FALSE(opaque.HasAlphaChannel(true));
            }
}

TEST(Rotate, ShearsReadAnglesInThousandths)
{
    TIEBitmap exact(40, 30);
    exact.FillRect(3, 4, 20, 22, IEMakeColor(10, 200, 90));
    TIEBitmap nearly(exact);
    IERotateBitmap(exact, 90, true, {});
    std::vector<int> reports;
    IERotateBitmap(nearly, 90.0004, true, {}, [&](int percent) { reports.push_back(percent); });
    ASSERT_EQ(nearly.Width(), 30);
    for (int y = 0; y < 40; ++y)
        for (int x = 0; x < 30; ++x)
            ASSERT_EQ(nearly.GetPixels(x, y), exact.GetPixels(x, y));
    EXPECT_EQ(reports.back(), 100);
}
