#include "imaging/processing/pixels/ColorRows.h"

#include "imaging/bitmap/Bitmap.h"

#include <gtest/gtest.h>

#include <QImage>

TEST(ColorRows, GrayLevelsAreStretchedBetweenBlackAndWhite)
{
    TIEBitmap bitmap(3, 1, ie16g);
    std::ranges::copy(std::array<uint16_t, 3> { 500, 1500, 4000 }, bitmap.Scanline<uint16_t>(0));
    const auto levels = [&] {
        TRGB buffer[3];
        const TRGB* row = IEGetRowAs24(bitmap, 0, buffer);
        return std::array<int, 3> { row[0].r, row[1].g, row[2].b };
    };
    EXPECT_EQ(levels(), (std::array { 1, 5, 15 }));
    bitmap.BlackValue = 1000;
    bitmap.WhiteValue = 2000;
    EXPECT_EQ(levels(), (std::array { 0, 127, 255 }));
}

TEST(ColorRows, GrayPalette)
{
    QImage image(2, 2, QImage::Format_Indexed8);
    EXPECT_TRUE(IEIsGrayPalette(image));
    IESetGrayPalette(image);
    EXPECT_TRUE(image.colorCount() == 256 && IEIsGrayPalette(image));
    image.setColor(200, qRgb(200, 200, 201));
    EXPECT_FALSE(IEIsGrayPalette(image));
}
