#include "imaging/processing/pixels/NearLevel.h"

#include "imaging/bitmap/Rounding.h"

#include <gtest/gtest.h>

TEST(NearLevel, HundredthsRoundHalvesToEven)
{
    for (int value = -25600; value <= 25600; ++value)
        ASSERT_EQ(IEHundredths(value), IERound(value / 100.0)) << value;
}
