// The filters against their plain definitions.
#include "imaging/bitmap/ColorModels.h"
#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/engine/Proc.h"
#include "imaging/processing/filters/GraphFilter.h"
#include "imaging/processing/filters/Median.h"
#include "imaging/processing/geometry/Rotate.h"
#include "imaging/view/View.h"
#include "tests/support/Pictures.h"

#include <QFile>
#include <QTemporaryDir>

namespace {

template <typename Level>
TIEBitmap Weighted(const TIEBitmap& in, const std::vector<double>& kernel, int width, Level level)
{
    TIEBitmap out = in;
    const int count = int(kernel.size());
    for (int y = 0; y < in.Height(); ++y)
        for (int byte = 0; byte < in.Width() * 3; ++byte) {
            double sum = 0;
            for (int i = 0; i < count; ++i) {
                const int row = std::clamp(y + i / width - count / width / 2, 0, in.Height() - 1);
                const int x = std::clamp(byte / 3 + i % width - width / 2, 0, in.Width() - 1);
                sum += kernel[size_t(i)] * in.Scanline(row)[3 * x + byte % 3];
            }
            out.Scanline(y)[byte] = IELimit255(level(sum));
        }
    return out;
}

TRGB PlainMedian(const TIEBitmap& in, int x, int y, int sideX, int sideY, int threshold)
{
    std::vector<int> lumas;
    std::vector<TRGB> others;
    int r = 0, g = 0, b = 0;
    for (int dy = -sideY / 2; dy <= sideY / 2; ++dy)
        for (int dx = -sideX / 2; dx <= sideX / 2; ++dx) {
            const TRGB c = in.GetPixels(x + dx, y + dy);
            lumas.push_back((54 * c.r + 182 * c.g + 20 * c.b) >> 8);
            if (dx || dy) {
                others.push_back(c);
                r += c.r, g += c.g, b += c.b;
            }
        }
    std::ranges::sort(lumas);
    const int size = sideX * sideY, quarter = size / 4, low = quarter - int((threshold - 50) * 0.02 * quarter);
    const int median = lumas[size_t(size / 2)];
    const int range = lumas[size_t(3 * quarter + int((threshold - 50) * 0.02 * low))] - lumas[size_t(low)];
    const TRGB own = in.GetPixels(x, y);
    if (threshold && std::max({ abs(own.r - median), abs(own.g - median), abs(own.b - median) }) < range)
        return own;
    const auto off = [size](int level, int sum) {
        return abs(level - std::min((sum + (size - 1) / 2) / (size - 1), 255));
    };
    return *std::ranges::min_element(others, {}, [&](TRGB c) { return off(c.r, r) + off(c.g, g) + off(c.b, b); });
}

} // namespace

TEST(Filters, SumsOfNeighbours)
{
    const TIEBitmap original = NoisyPicture(350, 7);
    TIEView view;
    TZidarUdProc& proc = view.Proc();
    for (const double scale : { 1.0, 0.37 }) {
        std::vector<double> kernel;
        for (int i = 0; i < 15; ++i)
            kernel.push_back((i % 4 - 1) * scale);
        const TIEBitmap expected = Weighted(original, kernel, 3, [](double sum) { return IERound(0.25 * sum); });
        view.CurrentBitmap().AssignEx(original);
        view.Select(4, 2, 9, 4);
        proc.Convolve(kernel, 3, 5, 0.25);
        EXPECT_EQ(view.CurrentBitmap().GetPixels(4, 2), expected.GetPixels(4, 2));
        proc.Undo();
        view.Deselect();
        proc.Convolve(kernel, 3, 5, 0.25);
        EXPECT_TRUE(SamePicture(view.CurrentBitmap(), expected));
        EXPECT_ANY_THROW(proc.Convolve(kernel, 2, 5, 1));
    }
    for (const int big : { 3, 3000 }) {
        view.CurrentBitmap().AssignEx(original);
        proc.ApplyFilter({ { { { 1, 2, 0 }, { -big, -4, 1 }, { 0, big, -1 } } }, big });
        const auto level = [big](double sum) { return (abs(int(sum)) + big / 2) / big; };
        EXPECT_TRUE(SamePicture(
            view.CurrentBitmap(), Weighted(original, { 1, 2, 0, -1.0 * big, -4, 1, 0, 1.0 * big, -1 }, 3, level)));
    }
}

TEST(Filters, UserFilterFile)
{
    const QTemporaryDir folder;
    const QString name = folder.filePath("a.flt");
    TGraphFilter filter = {};
    ASSERT_TRUE(IESaveUserFilter(name, { { { { 1, -2, 3 }, { 4, 5, 6 }, { 7, 8, 9 } } }, 258 }));
    QFile file(name);
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    EXPECT_EQ(file.peek(11).toHex(), "01030301000000feffffff");
    EXPECT_TRUE(IELoadUserFilter(name, filter) && filter.Values[2][0] == 7 && filter.Divisor == 258);
    file.resize(42);
    EXPECT_FALSE(IELoadUserFilter(name, filter));
}

TEST(Filters, MedianAgreesWithSorting)
{
    const TIEBitmap original = NoisyPicture(150, 18);
    for (const auto& [sideX, sideY, threshold] : { std::tuple(3, 3, 50), { 4, 5, 80 }, { 1, 3, 0 }, { 17, 17, 20 } }) {
        TIEBitmap bitmap = original, expected = original;
        for (int y = sideY / 2; y < 18 - sideY / 2; ++y)
            for (int x = sideX / 2; x < 150 - sideX / 2; ++x)
                expected.Scanline<TRGB>(y)[x] = PlainMedian(original, x, y, sideX, sideY, threshold);
        TZidarUdProc(bitmap).MedianFilter(sideX, sideY, 50, 50, 1, threshold);
        EXPECT_TRUE(SamePicture(bitmap, expected)) << sideX << " x " << sideY;
    }
    TIEBitmap bitmap = original;
    TZidarUdProc(bitmap).MedianFilter(1, 1);
    TZidarUdProc(bitmap).MedianFilter(3, 3, 50, 50, 109, 50, mfSharpen);
    EXPECT_TRUE(SamePicture(bitmap, original));
}

TEST(Filters, MedianSharpensAndExtractsEdges)
{
    TIEBitmap original(7, 3);
    original.Fill(IEMakeColor(100, 100, 100));
    original.Scanline<TRGB>(1)[2] = { 110, 110, 110 };
    TIEBitmap bitmap = original;
    TZidarUdProc(bitmap).MedianFilter(3, 3, 50, 50, 50, 50, mfSharpen); // (27.88 own - 9 typical) / 18.88
    EXPECT_EQ(bitmap.GetPixels(2, 1).g, 114);
    bitmap = original;
    TZidarUdProc(bitmap).MedianFilter(3, 3, 50, 50, 1, 50, mfEdgeExtract);
    for (int x = 0; x < 7; ++x)
        EXPECT_EQ(bitmap.GetPixels(x, 1).g, x == 2 ? 0 : 255) << x;
}

TEST(Filters, WallisGoesByTheMirroredWindow)
{
    const TIEBitmap original = NoisyPicture(25, 14);
    TIEBitmap bitmap = original;
    TZidarUdProc(bitmap).WallisFilter(2, 2, 60, 50, 50, 30, 50);
    double h, s, l, mean = 0, squares = 0;
    for (int y = -8; y <= 12; ++y)
        for (int x = 13; x <= 33; ++x) {
            IEColorToHSL(original.GetPixels(x < 25 ? x : 49 - x, y < 0 ? -y - 1 : y), h, s, l);
            mean += l / 441;
            squares += l * l / 441;
        }
    IEColorToHSL(original.GetPixels(23, 2), h, s, l);
    const double ratio = 75 / (50 * std::sqrt(squares - mean * mean + 1) + 1.50001);
    EXPECT_EQ(TRGB2TColor(bitmap.GetPixels(23, 2)), IEHSLToTColor(h, s, (l - mean) * ratio + 0.18 + 0.7 * mean));
}

// A cut-out whose rim still holds a trace of what it was cut from.
TEST(Filters, WhatBarelyShowsBarelyCounts)
{
    const auto cutOut = [](TColor rim) {
        TIEBitmap bitmap = NoisyPicture(60, 50);
        bitmap.FillRect(0, 0, 59, 19, rim);
        bitmap.AlphaFillRect(0, 0, 59, 19, 2);
        return bitmap;
    };
    const std::function<void(TZidarUdProc&)> filters[] = {
        [](auto& proc) { proc.Blur(4); },
        [](auto& proc) { proc.UnsharpMask(4); },
        [](auto& proc) { proc.Sharpen(20, 6); },
        [](auto& proc) { proc.MotionBlur(90, 9, 9); },
        [](auto& proc) { proc.Pixelize(7, false); },
        [](auto& proc) { proc.SymmetricNearestNeighbour(3); },
        [](auto& proc) { proc.Convolve(std::vector(25, 0.04), 5, 5, 1); },
        [](auto& proc) { proc.ApplyFilterPreset(2); },
        [](auto& proc) { proc.MedianFilter(3, 3); },
        [](auto& proc) { proc.Minimum(1); },
        [](auto& proc) { proc.WallisFilter(); },
        [](auto& proc) { proc.AddSoftShadow(2, 0, -4, false); },
        [](auto& proc) { proc.Resample(0.6, rfLanczos3); },
        [](auto& proc) { proc.Rotate(15, ierBicubic, clNone); },
    };
    for (const auto& filter : filters) {
        TIEBitmap onBlack = cutOut(clBlack), onWhite = cutOut(clWhite);
        for (TIEBitmap* bitmap : { &onBlack, &onWhite }) {
            TZidarUdProc proc(*bitmap);
            filter(proc);
        }
        int most = 0;
        for (int y = 0; y < onBlack.Height(); ++y)
            for (int x = 0; x < onBlack.Width(); ++x)
                if (AlphaAt(onBlack, x, y) > 128)
                    most = std::max(most, std::abs(onBlack.GetPixels(x, y).g - onWhite.GetPixels(x, y).g));
        EXPECT_LE(most, 12) << &filter - filters;
    }
}
