#include "imaging/processing/colour/LocalThreshold.h"
#include "imaging/processing/colour/MoveChannels.h"
#include "imaging/processing/engine/Proc.h"
#include "tests/support/Pictures.h"

#include <numeric>

TEST(Adjustments, GiveTheseColors)
{
    const TRGB twoTones[] = { { 1, 2, 3 }, { 4, 5, 6 } };
    const struct
    {
        std::function<void(TZidarUdProc&)> Run;
        TRGB Before, After;
    } cases[] = {
        { [](auto& p) { p.Contrast2(0.5); }, { 0, 0, 90 }, { 0, 0, 255 } },
        { [](auto& p) { p.Contrast2(0); }, { 90, 90, 90 }, { 90, 90, 90 } },
        { [](auto& p) { p.AdjustLumSatHistogram(1, -1); }, { 50, 50, 100 }, { 0, 0, 255 } },
        { [](auto& p) { p.Contrast3(999, 28, true, false, true); }, { 139, 139, 117 }, { 195, 139, 60 } },
        { [](auto& p) { p.Contrast3(-255, 28); }, { 0, 128, 255 }, { 116, 128, 139 } },
        { [](auto& p) { p.Contrast3(50, 28, false, false, false); }, { 1, 2, 3 }, { 1, 2, 3 } },
        { [](auto& p) { p.Intensity(0, 255, 50, false); }, { 0, 127, 250 }, { 0, 177, 251 } },
        { [](auto& p) { p.Intensity(0, 255, -50, true, true, false, true); }, { 20, 127, 234 }, { 0, 127, 184 } },
        { [](auto& p) { p.AdjustBrightnessContrastSaturation(0, 0, 0); }, { 0, 99, 255 }, { 0, 99, 255 } },
        { [](auto& p) { p.AdjustBrightnessContrastSaturation(50, 0, 100); }, { 80, 100, 120 }, { 89, 149, 209 } },
        { [](auto& p) { p.AdjustBrightnessContrastSaturation(0, 50, 0); }, { 70, 170, 200 }, { 29, 170, 212 } },
        { [](auto& p) { p.AdjustSaturation(-100); }, { 10, 100, 200 }, { 120, 120, 120 } },
        { [](auto& p) { p.AdjustSaturation(100); }, { 10, 100, 150 }, { 0, 95, 195 } },
        { [](auto& p) { p.AdjustTint(90); }, { 10, 100, 200 }, { 40, 191, 10 } },
        { [](auto& p) { p.AdjustTint(90, QPoint(0, 0)); }, { 10, 100, 200 }, { 10, 100, 200 } },
        { [](auto& p) {
             p.AdjustTint(90, { 0, 0, 0 }, { 10, 99, 200 });
         },
            { 10, 100, 200 }, { 40, 191, 10 } },
        { [](auto& p) { p.AdjustTemperature(6599); }, { 255, 255, 255 }, { 253, 249, 255 } },
        { [](auto& p) { p.AdjustTemperature(0); }, { 255, 128, 255 }, { 0, 28, 255 } },
        { [](auto& p) { p.AdjustTemperature(99999); }, { 255, 255, 255 }, { 255, 188, 155 } },
        { [](auto& p) { p.Colorize(0, 99, 1); }, { 255, 255, 255 }, { 0, 0, 255 } },
        { [&](auto& p) { p.MapGrayToColor(twoTones); }, { 127, 127, 127 }, { 1, 2, 3 } },
        { [&](auto& p) { p.MapGrayToColor(twoTones); }, { 128, 128, 128 }, { 4, 5, 6 } },
        { [](auto& p) { p.DisposeChannels("rb0"); }, { 1, 2, 3 }, { 3, 1, 0 } },
        { [](auto& p) { p.DisposeChannels("RG"); }, { 1, 2, 3 }, { 1, 2, 3 } },
        { [](auto& p) { p.DisposeChannels("RGX"); }, { 1, 2, 3 }, { 1, 2, 3 } },
    };
    for (const auto& c : cases) {
        for (const TIEPixelFormat format : { ie24RGB, ie32RGB }) {
            TIEBitmap bitmap;
            EXPECT_TRUE(bitmap.Allocate(1, 1, format, TRGB2TColor(c.Before), 9));
            TZidarUdProc proc(bitmap);
            c.Run(proc);
            EXPECT_EQ(bitmap.GetPixels(0, 0), c.After) << "case " << &c - cases;
            EXPECT_EQ(AlphaAt(bitmap, 0, 0), 9);
        }
    }
}

TEST(ShiftChannel, MovesOneChannelAndFillsOrStretchesWhatItUncovers)
{
    const TIEBitmap source = NoisyPicture(9, 6);
    for (const TIEPixelFormat format : { ie24RGB, ie48RGB }) {
        for (const auto& [dx, dy, fill] :
            { std::array { 3, -2, -1 }, { -4, 1, 0 }, { 50, 0, 0x2C2C }, { -50, 50, -1 } }) {
            TIEBitmap bitmap = source;
            bitmap.SetPixelFormat(format);
            IEShiftChannel(bitmap, dx, dy, iecRed, fill);
            bitmap.SetPixelFormat(ie24RGB);
            EXPECT_TRUE(SamePicture(bitmap, PictureOf(9, 6, [&, dx = dx, dy = dy, fill = fill](int x, int y) {
                const QPoint from(std::clamp(x - dx, 0, 8), std::clamp(y - dy, 0, 5));
                TRGB color = source.GetPixels(x, y);
                color.r = fill >= 0 && from != QPoint(x - dx, y - dy) ? uint8_t(fill)
                                                                      : source.GetPixels(from.x(), from.y()).r;
                return color;
            }))) << dx;
        }
    }
}

TEST(LocalThreshold, ComparesEachPixelWithItsWindow)
{
    TIEBitmap source = NoisyPicture(19, 8, ie8g);
    source.AlphaFillRect(3, 2, 4, 2, 90);
    source.FillRect(3, 2, 4, 2, clWhite); // on paper, white looks the same at any alpha
    for (const TIEThreshMode mode : { ietMean, ietMedian, ietMeanMinMax }) {
        for (const int half : { 1, 3, 40 }) {
            TIEBitmap bitmap = source;
            IEConvertToBWLocalThreshold(bitmap, bitmap, 2 * half + 1, mode, 3, true);
            ASSERT_EQ(bitmap.PixelFormat(), ie1g);
            for (int i = 0; i < 19 * 8; ++i) {
                const int x = i % 19, y = i / 19;
                std::vector<int> window;
                for (int v = std::max(0, y - half); v <= std::min(7, y + half); ++v)
                    window.insert(window.end(), source.Scanline(v) + std::max(0, x - half),
                        source.Scanline(v) + std::min(19, x + half + 1));
                std::ranges::sort(window);
                const int levels[] = { std::reduce(window.begin(), window.end()) / int(window.size()),
                    window[window.size() / 2], (window.front() + window.back()) / 2 };
                ASSERT_EQ(bitmap.GetPixels(x, y).g == 0, source.Scanline(y)[x] < levels[mode] - 3)
                    << int(mode) << " " << half << " " << i;
                ASSERT_EQ(AlphaAt(bitmap, x, y), AlphaAt(source, x, y));
            }
        }
    }
}
