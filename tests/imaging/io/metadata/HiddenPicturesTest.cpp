#include "imaging/io/metadata/HiddenPictures.h"

#include <gtest/gtest.h>

// Each could begin a picture, and leads into the others. The test program's time is limited.
TEST(HiddenPictures, AMillionSegmentsAreFollowedOnce)
{
    const QByteArray data = QByteArray("\xFF\xE0\0\4x\xD8", 6).repeated(1'000'000);
    QByteArray blanked = data;
    IEBlankPictures(blanked);
    EXPECT_EQ(blanked, data);
    blanked += QByteArray("\xFF\xDA\0\2pixels\xFF\xD9 rest", 17);
    IEBlankPictures(blanked);
    EXPECT_EQ(blanked.last(5), " rest");
    EXPECT_FALSE(blanked.contains("pixels"));
}
