#include "imaging/bitmap/HueModels.h"

#include <gtest/gtest.h>

TEST(HueModels, SharesAreThoseOfADivision)
{
    for (int level = 0; level < 256; ++level)
        EXPECT_EQ(IEShareOfFull(level), level / 255.0) << level;
}
