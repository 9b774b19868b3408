#include "imaging/bitmap/Mask.h"

#include "imaging/bitmap/Bitmap.h"

#include <gtest/gtest.h>

#include <QBuffer>

TEST(Mask, KnowsItsBoundsAndSelectsEverythingWhenEmpty)
{
    TIEMask mask;
    EXPECT_FALSE(mask.AllocateBits(10, 10, 4));
    ASSERT_TRUE(mask.AllocateBits(100, 80, 1));
    EXPECT_TRUE(mask.IsEmpty());
    EXPECT_TRUE(mask.IsPointInside(50, 50));
    mask.DrawEllipse({ 10, 20, 41, 21 }, 1);
    EXPECT_EQ(mask.Bounds(), QRect(10, 20, 41, 21));
    EXPECT_TRUE(mask.IsPointInside(30, 30));
    EXPECT_FALSE(mask.IsPointInside(10, 20)); // a corner of the box lies outside the ellipse
    mask.Translate(80, 0);
    EXPECT_EQ(mask.X1(), 90);
    EXPECT_EQ(mask.X2(), 99);

    QBuffer buffer;
    buffer.open(QIODevice::ReadWrite);
    mask.SaveToStream(buffer);
    buffer.seek(0);
    TIEMask loaded;
    ASSERT_TRUE(loaded.LoadFromStream(buffer));
    EXPECT_EQ(loaded.Bounds(), mask.Bounds());
}

TEST(Mask, CopiesByItsValues)
{
    for (const TIEPixelFormat format : { ie8g, ie24RGB, ie16g, ie32f, ie48RGB, ie1g }) {
        SCOPED_TRACE(IEPixelFormatName(format));
        TIEBitmap destination(6, 4, format), region(3, 1, format);
        region.Fill(clWhite);
        TIEMask mask;
        ASSERT_TRUE(mask.AllocateBits(6, 4, 8));
        mask.SetPixel(2, 1, 255);
        mask.SetPixel(4, 1, 64);
        mask.CopyIEBitmap(destination, region, false, true, false);
        EXPECT_EQ(destination.GetPixels(2, 1).g, 255);
        EXPECT_EQ(destination.GetPixels(3, 1).g, 0);
        EXPECT_NEAR(destination.GetPixels(4, 1).g, format == ie1g ? 0 : 63, 1);
        EXPECT_EQ(destination.GetPixels(2, 0).g, 0);
    }
}

TEST(Mask, CopiesRunsOfEveryLength)
{
    for (const int bits : { 1, 8 })
        for (const TIEPixelFormat format : { ie24RGB, ie1g }) {
            TIEBitmap destination(70, 30, format), source(70, 30, format);
            source.Fill(clWhite);
            TIEMask mask;
            ASSERT_TRUE(mask.AllocateBits(70, 30, bits));
            for (int y = 1; y < 30; ++y)
                for (int x = 3; x < 70; ++x)
                    mask.SetPixel(x, y, x / y % 2 * 255);
            mask.CopyIEBitmap(destination, source, false, false, false);
            for (int y = 0; y < 30; ++y)
                for (int x = 0; x < 70; ++x)
                    ASSERT_EQ(destination.GetPixels(x, y).g, mask.GetPixel(x, y) ? 255 : 0) << x << ", " << y;
        }
}
