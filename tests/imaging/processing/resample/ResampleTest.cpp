#include "imaging/processing/resample/Resample.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/processing/pixels/BitRows.h"
#include "imaging/processing/resample/WideColumns.h"

#include <algorithm>
#include <map>
#include <numeric>
#include <random>

namespace {

TIEBitmap RandomImage(int width, int height, TIEPixelFormat format)
{
    static std::mt19937 random(5);
    TIEBitmap bitmap(width, height, format);
    for (int y = 0; y < height; ++y)
        std::generate_n(bitmap.Scanline(y), bitmap.RowLen(), [&] { return uint8_t(random() % 3 ? random() : 255); });
    return bitmap;
}

TIEBitmap Resampled(const TIEBitmap& source, int width, int height, TResampleFilter filter)
{
    TIEBitmap target(width, height, source.PixelFormat());
    IEResampleTo(source, target, filter);
    return target;
}

std::vector<int> Reds(const TIEBitmap& bitmap, int y = 0)
{
    std::vector<int> reds;
    for (int x = 0; x < bitmap.Width(); ++x)
        reds.push_back(bitmap.GetPixels(x, y).r);
    return reds;
}

TIEBitmap RowOf(const std::vector<uint8_t>& levels, TIEPixelFormat format = ie24RGB)
{
    TIEBitmap bitmap(int(levels.size()), 1, format);
    for (int x = 0; x < bitmap.Width(); ++x)
        bitmap.SetPixels(x, 0, { levels[size_t(x)], levels[size_t(x)], levels[size_t(x)] });
    return bitmap;
}

// The rules of the kernels, written down plainly for one row: pixel and weight of everything that contributes.
using Contributors = std::vector<std::pair<int, int>>;

Contributors ContributorsTo(int target, int sourceSize, int targetSize, double support, double (*kernel)(double))
{
    const double scale = sourceSize == 1 || targetSize == 1 ? double(targetSize) / sourceSize
                                                            : double(targetSize - 1) / (sourceSize - 1);
    const double stretch = std::max(1.0, 1 / scale), center = target / scale;
    Contributors result;
    for (int j = int(std::floor(center - support * stretch)); j <= int(std::ceil(center + support * stretch)); ++j) {
        const int pixel = j < 0 ? -j : j >= sourceSize ? 2 * sourceSize - j - 1 : j;
        result.emplace_back(
            std::clamp(pixel, 0, sourceSize - 1), int(std::nearbyint(kernel((center - j) / stretch) / stretch * 256)));
    }
    return result;
}

template <typename Level> int Mean(const Contributors& contributors, Level level, int highest = 255)
{
    int sum = 0, weights = 0;
    for (const auto& [pixel, weight] : contributors) {
        sum += weight * level(pixel);
        weights += weight;
    }
    return std::clamp(sum / (weights ? weights : 256), 0, highest);
}

double Triangle(double x)
{
    return std::max(0.0, 1 - std::abs(x));
}

double Lanczos3(double x)
{
    const double t = x * M_PI;
    return x == 0 ? 1 : std::abs(x) >= 3 ? 0 : std::sin(t) / t * std::sin(t / 3) / (t / 3);
}

struct KernelCase
{
    TResampleFilter filter;
    double support;
    double (*kernel)(double);
};

} // namespace

TEST(Resample, KernelsFollowTheirRulesToTheLastBit)
{
    constexpr QSize Sizes[] = { { 41, 29 }, { 7, 5 }, { 1, 3 }, { 90, 61 }, { 41, 3 } };
    for (const KernelCase& c : { KernelCase { rfTriangle, 1, Triangle }, KernelCase { rfLanczos3, 3, Lanczos3 } })
        for (const TIEPixelFormat format : { ie24RGB, ie8g, ie16g })
            for (const QSize size : Sizes) {
                const TIEBitmap source = RandomImage(37, 23, format);
                const TIEBitmap target = Resampled(source, size.width(), size.height(), c.filter);
                ASSERT_EQ(target.PixelFormat(), format);
                const int channels = format == ie24RGB ? 3 : 1, highest = format == ie16g ? 65535 : 255;
                const auto level = [&](const TIEBitmap& bitmap, int x, int y) {
                    return format == ie16g ? bitmap.Scanline<uint16_t>(y)[x] : int(bitmap.Scanline(y)[x]);
                };
                for (int x = 0; x < size.width(); ++x)
                    for (int channel = 0; channel < channels; ++channel) {
                        std::vector<int> column;
                        const auto across = ContributorsTo(x, 37, size.width(), c.support, c.kernel);
                        for (int y = 0; y < 23; ++y)
                            column.push_back(Mean(
                                across, [&](int i) { return level(source, i * channels + channel, y); }, highest));
                        for (int y = 0; y < size.height(); ++y)
                            ASSERT_EQ(level(target, x * channels + channel, y),
                                Mean(
                                    ContributorsTo(y, 23, size.height(), c.support, c.kernel),
                                    [&](int i) { return column[size_t(i)]; }, highest))
                                << c.filter << ' ' << IEPixelFormatName(format) << ' ' << size.width() << ' ' << x
                                << ' ' << y;
                    }
            }
}

TEST(Resample, WideVectorsGiveTheSamePixels)
{
    for (const TIEPixelFormat format : { ie24RGB, ie32RGB, ie8p })
        for (const TResampleFilter filter : { rfTriangle, rfLanczos3, rfMitchell, rfFastLinear })
            for (const QSize size : { QSize(40, 30), QSize(131, 20), QSize(7, 90), QSize(200, 120), QSize(1, 1) }) {
                const TIEBitmap source = RandomImage(133, 60, format);
                const TIEBitmap wide = Resampled(source, size.width(), size.height(), filter);
                TIEWideColumns::Allowed = false;
                const TIEBitmap plain = Resampled(source, size.width(), size.height(), filter);
                TIEWideColumns::Allowed = true;
                for (int y = 0; y < size.height(); ++y)
                    for (int x = 0; x < size.width(); ++x)
                        ASSERT_EQ(wide.GetPixels(x, y), plain.GetPixels(x, y)) << filter << ' ' << size.width();
            }
}

TEST(Resample, KeepsTheEndsOfARowAndAveragesBetween)
{
    EXPECT_EQ(Reds(Resampled(RowOf({ 0, 100 }), 3, 1, rfTriangle)), (std::vector { 0, 50, 100 }));
    EXPECT_EQ(Reds(Resampled(RowOf({ 0, 100 }), 4, 1, rfFastLinear)), (std::vector { 0, 50, 100, 100 }));
    // No darker or brighter fringes around an edge.
    EXPECT_EQ(Reds(Resampled(RowOf({ 100, 100, 200, 200 }, ie8g), 8, 1, rfFastLinear)),
        (std::vector { 100, 100, 100, 150, 200, 200, 200, 200 }));
    EXPECT_EQ(Reds(Resampled(RowOf({ 0, 100, 40, 60, 9, 9 }), 3, 1, rfFastLinear)), (std::vector { 50, 50, 9 }));
    EXPECT_EQ(Reds(Resampled(RowOf({ 0, 100, 40, 60 }), 2, 1, rfBilinear)), (std::vector { 50, 50 }));
    EXPECT_EQ(Reds(Resampled(RowOf({ 10, 20, 30, 40 }), 2, 1, rfNone)), (std::vector { 10, 30 }));
}

TEST(Resample, AClipRectangleGivesTheSamePixelsThereAndLeavesTheOthers)
{
    const TIEBitmap source = RandomImage(50, 40, ie24RGB);
    const QRect clip(QPoint(3, 5), QPoint(17, 11));
    for (const QSize size : { QSize(20, 16), QSize(120, 90), QSize(20, 90) }) {
        const TIEBitmap whole = Resampled(source, size.width(), size.height(), rfFastLinear);
        TIEBitmap part(size.width(), size.height());
        IEResampleTo(source, part, rfFastLinear, {}, nullptr, clip);
        for (int y = 0; y < size.height(); ++y)
            for (int x = 0; x < size.width(); ++x)
                ASSERT_EQ(part.GetPixels(x, y), clip.contains(x, y) ? whole.GetPixels(x, y) : TRGB {});
    }
}

TEST(Resample, EveryFilterKeepsAFlatImageFlatAtAnySize)
{
    constexpr QSize Sizes[] = { { 1, 1 }, { 1, 9 }, { 6, 1 }, { 2, 2 }, { 5, 3 }, { 70, 40 }, { 150, 91 }, { 200, 2 } };
    for (const TIEPixelFormat format : { ie1g, ie8g, ie16g, ie24RGB, ie48RGB, ie32RGB, ieCMYK, ie32f })
        for (const QSize from : Sizes) {
            TIEBitmap source(from.width(), from.height(), format);
            source.Fill(clWhite);
            for (int filter = rfNone; filter <= rfWICCubicHQ; ++filter)
                for (const QSize to : Sizes) {
                    TIEBitmap target(to.width(), to.height(), format);
                    IEResampleBitmapInto(source, target, TResampleFilter(filter));
                    std::vector<TRGB> row(static_cast<size_t>(to.width()));
                    for (int y = 0; y < to.height(); ++y) {
                        target.CopyColorRow(y, row.data());
                        for (const TRGB color : row)
                            ASSERT_EQ(color, (TRGB { 255, 255, 255 }))
                                << IEPixelFormatName(format) << " filter " << filter << " from " << from.width() << 'x'
                                << from.height() << " to " << to.width() << 'x' << to.height();
                    }
                }
        }
}

TEST(Resample, AnExtremeReductionIsNotBlack)
{
    TIEBitmap source(3000, 1);
    source.Fill(IEMakeColor(90, 90, 90));
    for (const TResampleFilter filter : { rfTriangle, rfLanczos3, rfFastLinear, rfBSpline })
        EXPECT_EQ(Reds(Resampled(source, 2, 1, filter)), (std::vector { 90, 90 })) << filter;
}

TEST(Resample, AlphaGoesAlongAndItsColorsDoNotBleed)
{
    TIEBitmap source(2, 2);
    source.Fill(clWhite);
    source.FillRect(1, 0, 1, 1, clBlack);
    source.AlphaFillRect(1, 0, 1, 1, 0);
    TIEBitmap target(8, 8);
    IEResampleBitmapInto(source, target, rfBilinear);
    EXPECT_EQ(target.GetPixels(2, 3), (TRGB { 255, 255, 255 }));
    EXPECT_EQ(target.AlphaChannel().Scanline(0)[0] > 0, true);
    EXPECT_EQ(target.AlphaChannel().Scanline(0)[7], 0);

    TIEBitmap pixels(4, 4, ie32RGB);
    pixels.AlphaFillRect(0, 0, 3, 1, 0);
    TIEBitmap half(2, 2, ie32RGB);
    IEResampleBitmapInto(pixels, half, rfTriangle);
    uint8_t top[2], bottom[2];
    half.CopyAlphaRow(0, top);
    half.CopyAlphaRow(1, bottom);
    EXPECT_LT(top[0], 64);
    EXPECT_GT(bottom[0], 192);
}

TEST(Resample, ProjectionsKeepThinStrokesOfTheWinningColor)
{
    for (const TIEPixelFormat format : { ie1g, ie24RGB })
        for (const bool whiteWins : { true, false }) {
            TIEBitmap page(64, 64, format);
            page.Fill(whiteWins ? clBlack : clWhite);
            page.FillRect(33, 0, 33, 63, whiteWins ? clWhite : clBlack);
            TIEBitmap small(10, 10, format);
            IEResampleBitmapInto(page, small, whiteWins ? rfProjectWB : rfProjectBW);
            ASSERT_EQ(small.PixelFormat(), ie1g);
            for (int y = 0; y < 10; ++y) {
                int winners = 0;
                for (size_t x = 0; x < 10; ++x)
                    winners += IEGetBit(small.Scanline(y), x) == whiteWins;
                EXPECT_EQ(winners, 1);
            }
        }
}

TEST(Resample, StretchingDemandsEqualFormatsAndProgressNeverFallsOrPassesTheEnd)
{
    TIEBitmap gray(4, 4, ie8g), colors(8, 8);
    EXPECT_THROW(IEBmpStretchTo(gray, colors), EIEException);

    const TIEBitmap large = RandomImage(600, 400, ie24RGB);
    for (const TResampleFilter filter : { rfNone, rfTriangle, rfFastLinear, rfBicubic }) {
        std::vector<int> reports;
        TIEBitmap target(300, 211);
        IEResampleTo(large, target, filter, [&](int percent) { reports.push_back(percent); });
        EXPECT_TRUE(std::is_sorted(reports.begin(), reports.end()));
        ASSERT_FALSE(reports.empty());
        EXPECT_EQ(reports.back(), 100);
    }
}
