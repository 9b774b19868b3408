#include "imaging/processing/pixels/VideoPixels.h"

#include "imaging/bitmap/Bitmap.h"

TEST(VideoPixels, ReadsNV12OfOddSizeWithinItsBytes)
{
    const QByteArray frame = QByteArray::fromHex("10eb5100"
                                                 "51515100"
                                                 "10105100"
                                                 "80805af0");
    TIEBitmap bitmap(3, 3);
    EXPECT_FALSE(IENV12ToBitmap(frame.chopped(1), bitmap, true));
    ASSERT_TRUE(IENV12ToBitmap(frame, bitmap, false));
    EXPECT_EQ(bitmap.GetPixels(0, 2), (TRGB { 0, 0, 0 }));
    EXPECT_EQ(bitmap.GetPixels(1, 2), (TRGB { 255, 255, 255 }));
    EXPECT_EQ(bitmap.GetPixels(2, 0), (TRGB { 0, 0, 255 }));
}
