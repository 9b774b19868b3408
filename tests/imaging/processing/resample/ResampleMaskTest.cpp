#include "imaging/processing/resample/ResampleMask.h"

#include "imaging/bitmap/Mask.h"

#include <gtest/gtest.h>

TEST(ResampleMask, FollowsTheImage)
{
    for (const int bits : { 1, 8 }) {
        TIEMask mask;
        ASSERT_TRUE(mask.AllocateBits(40, 20, bits));
        mask.DrawRectangle({ 10, 5, 20, 10 }, 255);
        IEResampleMask(mask, 20, 10);
        EXPECT_TRUE(QRect(4, 1, 12, 7).contains(mask.Bounds())); // 8 bits have soft edges
        EXPECT_EQ(mask.GetPixel(10, 5), bits == 1 ? 1 : 255);
    }
}
