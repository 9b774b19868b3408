#include "imaging/processing/morphology/Morphology.h"

#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/processing/morphology/IsolatedPixels.h"
#include "imaging/processing/morphology/KFill.h"
#include "tests/support/Pictures.h"

namespace {

// '#' is black.
TIEBitmap Page(const QStringList& rows)
{
    TIEBitmap bitmap(int(rows[0].size()), int(rows.size()), ie1g);
    for (int y = 0; y < bitmap.Height(); ++y)
        for (int x = 0; x < bitmap.Width(); ++x)
            bitmap.FillRect(x, y, x, y, rows[y][x] == '#' ? clBlack : clWhite);
    return bitmap;
}

TIEBitmap SearchedPlainly(const TIEBitmap& source, const TIEArea& area, int radius, bool darkest)
{
    TIEBitmap result = source;
    for (int y = area.y1; y < area.y2; ++y)
        for (int x = area.x1; x < area.x2; ++x) {
            int best = darkest ? 255 : 0;
            for (int row = y - radius; row <= y + radius; ++row)
                for (int column = x - radius; column <= x + radius; ++column) {
                    const TRGB color = source.GetPixels(
                        std::clamp(column, area.x1, area.x2 - 1), std::clamp(row, area.y1, area.y2 - 1));
                    if (const int level = IEGlobalSettings().RGBToGray(color); darkest ? level < best : level > best) {
                        best = level;
                        result.SetPixels(x, y, color);
                    }
                }
        }
    return result;
}

} // namespace

TEST(Morphology, ChoosesAsAPlainSearchDoes)
{
    TIEBitmap ties = NoisyPicture(23, 17); // many colours of few gray levels
    for (int y = 0; y < ties.Height(); ++y)
        for (TRGB& pixel : std::span(ties.Scanline<TRGB>(y), 23))
            pixel = { uint8_t(pixel.b % 12), uint8_t(pixel.g % 2 * (y > 6)), uint8_t(pixel.r % 3 * (y > 6)) };
    const TIEArea area { 2, 1, 21, 15 };
    for (const TIEBitmap& original : { ties, NoisyPicture(23, 17), NoisyPicture(23, 17, ie1g) })
        for (const int radius : { 0, 1, 3 }) {
            TIEBitmap bitmap = original;
            IEMorphology(bitmap, radius, iemoMaximum, area);
            EXPECT_TRUE(SamePicture(bitmap, SearchedPlainly(original, area, radius, false)));
            bitmap = original;
            IEMorphology(bitmap, radius, iemoOpening, area);
            EXPECT_TRUE(SamePicture(
                bitmap, SearchedPlainly(SearchedPlainly(original, area, radius, true), area, radius, false)));
        }
}

TEST(IsolatedPixels, GoUpToTheirCount)
{
    const TIEBitmap original = Page({ "##..###.#.", "##..#.#..#", "........#.", ".........#", "........#." });
    TIEBitmap bitmap = original;
    IERemoveIsolatedPixels1g(bitmap, TIEArea::Of(bitmap), false, 4, false);
    EXPECT_TRUE(SamePicture(bitmap, Page({ "....###...", "....#.#...", "..........", "..........", ".........." })));
    bitmap = original;
    IERemoveIsolatedPixels1g(bitmap, TIEArea::Of(bitmap), false, 4, true);
    EXPECT_TRUE(SamePicture(bitmap, Page({ "....###.#.", "....#.#..#", "........#.", ".........#", "........#." })));

    EXPECT_TRUE(bitmap.Allocate(500, 400, ie1g, clBlack)); // deeper than any stack
    IERemoveIsolatedPixels1g(bitmap, TIEArea::Of(bitmap), false, INT32_MAX, false);
    EXPECT_EQ(bitmap.GetPixels(499, 399).r, 255);
}

TEST(IsolatedPixels, TakeTheMostSimilarNeighbour)
{
    TIEBitmap bitmap;
    EXPECT_TRUE(bitmap.Allocate(8, 5, ie32RGB, 0x202020, 77));
    bitmap.FillRect(4, 0, 7, 4, 0xC0C0C0);
    TIEBitmap expected = bitmap;
    expected.FillRect(3, 2, 3, 2, 0xC0C0C0);
    bitmap.FillRect(3, 2, 3, 2, 0xFFFFFF);
    IERemoveIsolatedPixelsRGB(bitmap, TIEArea::Of(bitmap), 1, true);
    EXPECT_TRUE(SamePicture(bitmap, expected));
}

TEST(KFill, FillsBlackFirstAndSparesLinesAndTheBorder)
{
    const TIEBitmap original = Page({ "#.###......#.", "#####........", "##.##..#.....", "#####........",
        "#####..####..", "#####........", "#####........" });
    const auto cleaned = [&](int iterations, bool invert) {
        TIEBitmap bitmap = original;
        IEKFill(bitmap, true, true, iterations, 3, invert);
        return bitmap;
    };
    TIEBitmap withoutWhite = original, withoutBlack = original;
    withoutWhite.FillRect(2, 2, 2, 2, clBlack);
    withoutBlack.FillRect(7, 2, 7, 2, clWhite);
    EXPECT_TRUE(SamePicture(cleaned(1, false), withoutWhite));
    EXPECT_TRUE(SamePicture(cleaned(1, true), withoutBlack));
    const TIEBitmap both = cleaned(2, false);
    EXPECT_EQ(both.GetPixels(7, 2).r, 255);
    EXPECT_EQ(both.GetPixels(8, 4).r, 0);
    EXPECT_EQ(cleaned(1000, false).GetPixels(11, 0).r, 0);
}

TEST(KFill, LargerWindowsFillLargerHoles)
{
    for (const int k : { 3, 6 }) {
        TIEBitmap plane;
        EXPECT_TRUE(plane.Allocate(20, 20, ie8g, 0xC8C8C8));
        plane.FillRect(8, 8, 11, 11, 0x202020);
        IEKFill(plane, true, true, 2, k, false);
        EXPECT_EQ(plane.Scanline(9)[9], k == 6 ? 255 : 0);
        EXPECT_EQ(plane.Scanline(0)[0], 200);
    }
}
