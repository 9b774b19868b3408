#include "imaging/bitmap/Bitmap.h"

#include "imaging/bitmap/Blend.h"
#include "tests/support/Pictures.h"

#include <gtest/gtest.h>

#include <QBuffer>
#include <QRect>

namespace {

constexpr TIEPixelFormat AllFormats[] = { ie1g, ie8p, ie8g, ie16g, ie24RGB, ie32f, ieCMYK, ie48RGB, ieCIELab, ie32RGB };

TIEBitmap MakeTestImage(TIEPixelFormat format)
{
    TIEBitmap bitmap(13, 7, ie24RGB);
    for (int y = 0; y < 7; ++y)
        for (int x = 0; x < 13; ++x)
            bitmap.Scanline<TRGB>(y)[x] = x < 6 ? TRGB {} : TRGB { 255, 255, 255 };
    bitmap.AlphaFillRect(2, 1, 4, 3, 100);
    bitmap.SetPixelFormat(format);
    return bitmap;
}

} // namespace

TEST(Bitmap, AllocatesOnlyPossibleSizes)
{
    TIEBitmap bitmap;
    EXPECT_FALSE(bitmap.Allocate(0, 10));
    EXPECT_FALSE(bitmap.Allocate(10, -1));
    EXPECT_FALSE(bitmap.Allocate(INT32_MAX, INT32_MAX, ie48RGB));
    EXPECT_TRUE(bitmap.IsEmpty());
    ASSERT_TRUE(bitmap.Allocate(10, 10, ie24RGB, clWhite));
    ASSERT_TRUE(bitmap.Allocate(10, 10, ie24RGB));
    EXPECT_EQ(bitmap.GetPixels(9, 9), (TRGB { 255, 255, 255 })); // the same size keeps the content
    EXPECT_EQ(bitmap.RowLen(), 32u);
    ASSERT_TRUE(bitmap.Allocate(11, 10, ie24RGB));
    EXPECT_EQ(bitmap.GetPixels(9, 9), TRGB {});
}

TEST(Bitmap, EveryFormatConvertsToEveryOtherAndKeepsAlpha)
{
    for (const TIEPixelFormat from : AllFormats)
        for (const TIEPixelFormat to : AllFormats) {
            SCOPED_TRACE(std::string(IEPixelFormatName(from)) + " to " + IEPixelFormatName(to));
            TIEBitmap bitmap = MakeTestImage(from);
            ASSERT_TRUE(bitmap.SetPixelFormat(to));
            ASSERT_EQ(bitmap.PixelFormat(), to);
            const TRGB black = bitmap.GetPixels(0, 6), white = bitmap.GetPixels(12, 0);
            EXPECT_LE(std::max({ black.r, black.g, black.b }), 1);
            EXPECT_GE(std::min({ white.r, white.g, white.b }), 253);
            EXPECT_EQ(AlphaAt(bitmap, 3, 2), 100);
            EXPECT_EQ(AlphaAt(bitmap, 5, 2), 255);
        }
}

TEST(Bitmap, DeepFormatsKeepTheirPrecision)
{
    TIEBitmap bitmap(3, 1, ie16g);
    bitmap.Scanline<uint16_t>(0)[1] = 12345;
    for (const TIEPixelFormat format : { ie48RGB, ie32f, ie16g }) {
        ASSERT_TRUE(bitmap.SetPixelFormat(format));
    }
    EXPECT_EQ(bitmap.Scanline<uint16_t>(0)[1], 12345);

    bitmap.BlackValue = 12000;
    bitmap.WhiteValue = 12690;
    EXPECT_EQ(bitmap.GetPixels(1, 0).g, 128);
}

TEST(Bitmap, FewColorsGetThePaletteOfFirstAppearance)
{
    TIEBitmap bitmap(10, 2, ie24RGB);
    for (int x = 0; x < 20; ++x)
        bitmap.Scanline<TRGB>(x / 10)[x % 10] = { uint8_t(200 - x % 10), uint8_t(x % 10 * 7), 3 };
    TIEBitmap blank(2, 2, ie8p);
    blank.Fill(clWhite);
    EXPECT_EQ(blank.GetPixels(1, 1), (TRGB { 255, 255, 255 }));

    ASSERT_TRUE(bitmap.SetPixelFormat(ie8p));
    ASSERT_EQ(bitmap.PaletteUsed(), 10);
    for (int i = 0; i < 10; ++i)
        EXPECT_EQ(bitmap.Palette()[size_t(i)], (TRGB { uint8_t(200 - i), uint8_t(i * 7), 3 }));
}

TEST(Bitmap, ChoosesTheNearestAcceptedFormat)
{
    TIEBitmap bitmap = MakeTestImage(ie8p);
    EXPECT_FALSE(bitmap.CheckFormat({ ie24RGB, ie32RGB }, false));
    EXPECT_TRUE(bitmap.CheckFormat({ ie24RGB, ie32RGB }, true));
    EXPECT_EQ(bitmap.PixelFormat(), ie24RGB);
    EXPECT_TRUE(bitmap.CheckFormat({}, false));
    EXPECT_TRUE(bitmap.CheckFormat({ ie1g }, true)); // not in the order of preference: the highest accepted one
    EXPECT_EQ(bitmap.PixelFormat(), ie1g);
}

TEST(Bitmap, CropsResizesAndCopiesPartsInEveryFormat)
{
    for (const TIEPixelFormat format : AllFormats) {
        SCOPED_TRACE(IEPixelFormatName(format));
        TIEBitmap bitmap = MakeTestImage(format);
        ASSERT_TRUE(bitmap.Resize(2, 1, 0, 3, clWhite, 0));
        EXPECT_EQ(bitmap.Width(), 15);
        EXPECT_EQ(bitmap.Height(), 11);
        EXPECT_GE(bitmap.GetPixels(0, 0).g, 253);
        EXPECT_LE(bitmap.GetPixels(2, 1).g, 1);
        EXPECT_EQ(AlphaAt(bitmap, 0, 0), 0);
        EXPECT_EQ(AlphaAt(bitmap, 5, 3), 100);
        ASSERT_TRUE(bitmap.Crop(5, 3, 9, 4));
        EXPECT_EQ(bitmap.Width(), 5);
        EXPECT_LE(bitmap.GetPixels(2, 1).g, 1);
        EXPECT_GE(bitmap.GetPixels(3, 1).g, 253);
        EXPECT_EQ(AlphaAt(bitmap, 0, 0), 100);

        TIEBitmap colors(4, 4, ie24RGB);
        bitmap.CopyRectTo(colors, 3, 0, -1, 2, 100, 100);
        EXPECT_GE(colors.GetPixels(0, 2).g, 253);
        EXPECT_EQ(colors.GetPixels(1, 2).g, 0);
    }
}

TEST(Bitmap, RawFormRestoresTheImageOrNothing)
{
    for (const TIEPixelFormat format : { ie1g, ie8p, ie24RGB, ie32RGB }) {
        const TIEBitmap bitmap = MakeTestImage(format);
        QBuffer buffer;
        buffer.open(QIODevice::ReadWrite);
        ASSERT_TRUE(bitmap.SaveRaw(buffer));
        EXPECT_EQ(buffer.size(), bitmap.CalcRawSize());
        buffer.seek(0);
        TIEBitmap loaded;
        ASSERT_TRUE(loaded.LoadRaw(buffer));
        EXPECT_EQ(loaded.PixelFormat(), format);
        EXPECT_EQ(loaded.GetPixels(6, 3), bitmap.GetPixels(6, 3));
        EXPECT_EQ(AlphaAt(loaded, 3, 2), 100);

        buffer.buffer().chop(20);
        buffer.seek(0);
        EXPECT_FALSE(loaded.LoadRaw(buffer));
        EXPECT_EQ(loaded.Width(), 13);
    }
}

TEST(Bitmap, LargeImagesLiveInATemporaryFile)
{
    TIEBitmap bitmap;
    bitmap.SetMinFileSize(1000);
    ASSERT_TRUE(bitmap.Allocate(100, 100, ie24RGB, clWhite));
    EXPECT_EQ(bitmap.Location(), ieFile);
    const TIEBitmap copy = bitmap;
    EXPECT_EQ(copy.Location(), ieMemory);
    EXPECT_EQ(copy.GetPixels(99, 99).r, 255);
    bitmap.SetLocation(ieMemory);
    EXPECT_EQ(bitmap.Location(), ieMemory);
    EXPECT_EQ(bitmap.GetPixels(99, 99).r, 255);
}

TEST(Bitmap, ExchangesWithImagesOfTheWindowSystem)
{
    QImage image(5, 3, QImage::Format_ARGB32);
    image.fill(qRgba(10, 20, 30, 40));
    TIEBitmap bitmap(image);
    EXPECT_EQ(bitmap.PixelFormat(), ie32RGB);
    EXPECT_EQ(bitmap.GetPixels(4, 2), (TRGB { 30, 20, 10 }));
    ASSERT_TRUE(bitmap.SetPixelFormat(ie24RGB));
    EXPECT_EQ(bitmap.ToQImage().pixel(4, 2), qRgba(10, 20, 30, 40));

    bitmap.EncapsulateQImage(&image);
    bitmap.SetPixels(1, 1, { 1, 2, 3 });
    EXPECT_EQ(image.pixel(1, 1), qRgba(3, 2, 1, 40));
}

TEST(Bitmap, AFillOfEverythingFindsRoomInAFullPalette)
{
    std::vector<TRGB> browns;
    for (int i = 0; i < 256; ++i)
        browns.push_back({ 0, uint8_t(i / 2), uint8_t(i) });
    TIEBitmap bitmap(4, 3, ie8p);
    bitmap.SetPalette(browns);
    bitmap.Fill(clWhite);
    EXPECT_EQ(bitmap.GetPixels(3, 2), (TRGB { 255, 255, 255 }));

    bitmap.DitherMethod = ieThreshold;
    TIEBitmap moved;
    moved = std::move(bitmap);
    EXPECT_EQ(moved.DitherMethod, ieThreshold);
}

TEST(Bitmap, MergesAlphaOntoABackgroundAndCropsBorders)
{
    TIEBitmap bitmap(4, 4, ie24RGB);
    bitmap.AlphaFillRect(0, 0, 3, 3, 0);
    bitmap.AlphaFillRect(1, 2, 2, 2, 255);
    TIEBitmap cropped = bitmap;
    EXPECT_EQ(cropped.AutoCrop(), QRect(1, 2, 2, 1));
    EXPECT_EQ(cropped.Width(), 2);
    bitmap.RemoveAlphaChannel(true, clWhite);
    EXPECT_FALSE(bitmap.HasAlphaChannel());
    EXPECT_EQ(bitmap.GetPixels(0, 0).g, 255);
    EXPECT_EQ(bitmap.GetPixels(1, 2).g, 0);
}

TEST(Bitmap, DrawsOverAnotherByItsAlpha)
{
    TIEBitmap below(4, 1, ie24RGB), above(2, 1, ie24RGB);
    below.Fill(IEMakeColor(100, 100, 100));
    above.Fill(IEMakeColor(200, 200, 200), 128);
    below.MergeWithAlpha(above, 1, 0, 255, ielNormal);
    EXPECT_EQ(below.GetPixels(0, 0).g, 100);
    EXPECT_NEAR(below.GetPixels(1, 0).g, 150, 1);
    EXPECT_FALSE(below.HasAlphaChannel());

    below.Fill(clBlack, 0);
    below.MergeWithAlpha(above, -1, 0, 255, ielMul);
    EXPECT_EQ(below.GetPixels(0, 0).g, 200); // over nothing there is nothing to multiply with
    EXPECT_EQ(AlphaAt(below, 0, 0), 128);
    EXPECT_EQ(AlphaAt(below, 1, 0), 0);
}
