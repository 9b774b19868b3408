#include "imaging/processing/analysis/Density.h"
#include "imaging/processing/analysis/ShenCastan.h"
#include "imaging/processing/analysis/Skew.h"
#include "imaging/processing/geometry/Rotate.h"
#include "tests/support/Pictures.h"

namespace {

TIEBitmap LinedPage(double tilt, TIEPixelFormat format)
{
    TIEBitmap page;
    EXPECT_TRUE(page.Allocate(260, 120, ie24RGB, clWhite));
    for (int y = 15; y < 110; y += 15)
        page.FillRect(20, y, 239, y + 1, clBlack);
    IERotateEx(page, tilt, ierBilinear, clWhite);
    page.DitherMethod = ieThreshold;
    page.SetPixelFormat(format);
    return page;
}

int BlackPixels(const TIEBitmap& bitmap)
{
    int count = 0;
    for (int y = 0; y < bitmap.Height(); ++y)
        for (int x = 0; x < bitmap.Width(); ++x)
            count += bitmap.GetPixels(x, y).r == 0;
    return count;
}

bool WalkRecursively(const TIEBitmap& gradient, TIEBitmap& marks, int x, int y, int depth, int thinFactor)
{
    uint8_t& mark = marks.Scanline(y)[x];
    if (mark || gradient.Scanline<float>(y)[x] == 0)
        return false;
    mark = gradient.Scanline<float>(y)[x] > 60 ? 1 : 255;
    for (const auto& [down, across] :
        { std::pair(0, 1), { 0, -1 }, { 1, 1 }, { 1, 0 }, { 1, -1 }, { -1, -1 }, { -1, 0 }, { -1, 1 } })
        if (WalkRecursively(gradient, marks, x + across, y + down, depth + 1, thinFactor)) {
            if (depth > 0 && thinFactor > 0 && depth % thinFactor != 0)
                mark = 255;
            break;
        }
    return true;
}

} // namespace

TEST(ShenCastan, TracesAsRecursionDoes)
{
    const TIEBitmap noise = NoisyPicture(30, 30);
    TIEBitmap gradient(30, 30, ie32f);
    for (int y = 1; y < 29; ++y)
        for (int x = 1; x < 29; ++x)
            gradient.Scanline<float>(y)[x] = float(std::max(noise.GetPixels(x, y).r - 110, 0));
    for (const int thinFactor : { 0, 3 }) {
        TIEBitmap expected(30, 30, ie8g);
        for (int y = 0; y < 30; ++y)
            for (int x = 0; x < 30; ++x)
                if (gradient.Scanline<float>(y)[x] > 120)
                    WalkRecursively(gradient, expected, x, y, 0, thinFactor);
        std::replace(expected.Scanline(0), expected.Scanline(30), 255, 0);
        EXPECT_TRUE(SamePicture(IETraceEdges(gradient, 120, 60, thinFactor), expected));
    }
}

TEST(ShenCastan, OutlinesASquareAndNothingElse)
{
    TIEBitmap bitmap, edges;
    for (const TColor color : { clBlack, 0x777777, clWhite })
        for (const double smooth : { 0.1, 0.5, 0.9 }) {
            EXPECT_TRUE(bitmap.Allocate(60, 60, ie24RGB, color));
            IEShenCastan(bitmap, edges, 7, 0.99, smooth, 0, true);
            EXPECT_EQ(BlackPixels(edges), 0) << color << ", " << smooth;
        }
    bitmap.FillRect(20, 20, 39, 39, clBlack);
    std::vector<int> steps;
    IEShenCastan(bitmap, edges, 7, 0.99, 0.9, 0, true, [&](int percent) { steps.push_back(percent); });
    EXPECT_EQ(steps, (std::vector { 16, 33, 50, 66, 83, 100 }));
    EXPECT_EQ(BlackPixels(edges), 4 * 19);
    EXPECT_EQ(edges.GetPixels(20, 30).r, 0);
}

TEST(ShenCastan, FindsNoEdgeAlongThePicturesSides)
{
    TIEBitmap bitmap, edges;
    for (const QPoint corner : { QPoint(30, 0), { 0, 30 } }) { // one half is black
        ASSERT_TRUE(bitmap.Allocate(60, 60, ie24RGB, clWhite));
        bitmap.FillRect(corner.x(), corner.y(), 59, 59, clBlack);
        IEShenCastan(bitmap, edges, 7, 0.99, 0.9, 0, true);
        EXPECT_EQ(BlackPixels(edges), 59);
    }
}

TEST(Skew, IsTheAngleThatLevelsThePage)
{
    for (const double tilt : { -4.0, 0.0, 2.5 }) {
        const TIEBitmap bits = LinedPage(tilt, ie1g), colors = LinedPage(tilt, ie24RGB);
        EXPECT_NEAR(IESkewDetection(bits, 0, 20, false, 0.55), -tilt, 0.01);
        EXPECT_NEAR(IESkewDetection(colors, 0, 20, false, 0.5), -tilt, 0.01);
        EXPECT_NEAR(IESkewDetection(colors, 200, 20, false, 0.5), -tilt, 0.01);
        EXPECT_NEAR(IESkewDetectionFine(colors, 10, false, 0.5, 1.5), -tilt, 1.01);
    }
}

TEST(Skew, IsZeroWhereNothingCanBeMeasured)
{
    TIEBitmap page;
    EXPECT_TRUE(page.Allocate(1000, 1000, ie1g, clWhite));
    EXPECT_EQ(IEHoughSkewAngle(page, 4, 1), 0);
    for (const int corner : { 0, 999 }) // as far from the middle as can be
        page.FillRect(corner, corner, corner, corner, clBlack);
    EXPECT_EQ(IEHoughSkewAngle(page, 180, 1), 45);
    EXPECT_EQ(IEHoughSkewAngle(page, 180, 0.05), 0);
    EXPECT_EQ(IEHoughSkewAngle(page, 200, 1), 0);
    EXPECT_EQ(IESkewDetectionFine(page, 10, true, 3, 0), 3);
}

TEST(Density, TellsHowTheLinesRun)
{
    const TIEBitmap page = LinedPage(0, ie1g);
    const TIEDensityHistogram histogram = IECalcDensityHistogram(page, { 0, 14, 260, 17 }, 130, 90);
    EXPECT_EQ(histogram.VertHist, (std::vector { 130, 20, 20 }));
    EXPECT_EQ(histogram.HorzHist[0], 90);
    EXPECT_EQ(histogram.HorzHist[20], 30);
    EXPECT_EQ(IECalcOrientation(page), 0);
    EXPECT_EQ(IECalcOrientation(LinedPage(90, ie32RGB)), 90);
}
