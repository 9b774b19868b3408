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

constexpr TResampleFilter Mixing[] = { rfTriangle, rfHermite, rfBell, rfBSpline, rfLanczos3, rfMitchell, rfLinear,
    rfFastLinear, rfBilinear, rfBicubic, rfWICFant, rfWICCubicHQ };

} // namespace

// Enlarged or reduced, a line of one pixel is worth as much at an edge as in the middle, and stays where it was.
TEST(Resample, APixelKeepsItsWeightAndPlaceWhereverItLies)
{
    constexpr int Size = 24, Background = 100, Brighter = 100;
    for (const TIEPixelFormat format : { ie24RGB, ie8g, ie16g, ie48RGB })
        for (const TResampleFilter filter : Mixing)
            for (const int targetSize : { 12, 8, 48, 72, 120 })
                for (int place = 0; place < Size; ++place) {
                    std::vector<uint8_t> levels(Size, Background);
                    levels[size_t(place)] += Brighter;
                    const std::vector<int> row = Reds(Resampled(RowOf(levels, format), targetSize, 1, filter));
                    double weight = 0, moment = 0;
                    for (int x = 0; x < targetSize; ++x) {
                        weight += row[size_t(x)] - Background;
                        moment += (row[size_t(x)] - Background) * (x + 0.5);
                    }
                    const double scale = double(targetSize) / Size;
                    ASSERT_NEAR(weight / Brighter / scale, 1, 0.07) << filter << ' ' << targetSize << ' ' << place;
                    if (place > 5 && place < Size - 6) {
                        ASSERT_NEAR(moment / weight, (place + 0.5) * scale, 0.51) << filter << ' ' << targetSize;
                    }
                }
}

TEST(Resample, AMirroredRowBecomesTheMirroredResult)
{
    for (const TResampleFilter filter : Mixing)
        for (const int targetSize : { 1, 5, 16, 29, 31, 80 }) {
            std::vector<uint8_t> levels = { 3, 250, 90, 90, 0, 255, 17, 200, 201, 60, 3, 99, 130, 8, 77, 240, 30 };
            const std::vector<int> row = Reds(Resampled(RowOf(levels), targetSize, 1, filter));
            std::ranges::reverse(levels);
            std::vector<int> mirrored = Reds(Resampled(RowOf(levels), targetSize, 1, filter));
            std::ranges::reverse(mirrored);
            for (size_t x = 0; x < row.size(); ++x)
                ASSERT_NEAR(row[x], mirrored[x], 1) << filter << ' ' << targetSize << ' ' << x;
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
    for (const TResampleFilter filter : { rfFastLinear, rfBilinear }) {
        EXPECT_EQ(Reds(Resampled(RowOf({ 0, 100 }), 4, 1, filter)), (std::vector { 0, 25, 75, 100 }));
        // No darker or brighter fringes around an edge.
        EXPECT_EQ(Reds(Resampled(RowOf({ 100, 100, 200, 200 }, ie8g), 8, 1, filter)),
            (std::vector { 100, 100, 100, 125, 175, 200, 200, 200 }));
    }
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
        IEResampleTo(source, part, rfFastLinear, {}, clip);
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
            ASSERT_EQ(small.PixelFormat(), format); // which the caller relies on
            for (int y = 0; y < 10; ++y)
                EXPECT_EQ(std::ranges::count(Reds(small, y), whiteWins ? 255 : 0), 1);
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
