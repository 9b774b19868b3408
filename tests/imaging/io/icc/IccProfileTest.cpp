#include "imaging/io/icc/IccProfile.h"
#include "imaging/bitmap/Bitmap.h"
#include "platform/Streams.h"

#include <gtest/gtest.h>

TEST(IccProfile, BuiltInProfilesTellWhatTheyAre)
{
    TIEICC srgb, adobe;
    srgb.Assign_sRGBProfile();
    adobe.Assign_AdobeRGB1998();
    EXPECT_TRUE(srgb.IsValid());
    EXPECT_EQ(srgb.Description(), "sRGB IEC61966-2.1");
    EXPECT_EQ(srgb.InputColorSpace(), "RGB ");
    EXPECT_EQ(srgb.OutputColorSpace(), "XYZ ");
    EXPECT_EQ(adobe.Description(), "Adobe RGB (1998)");
    EXPECT_FALSE(adobe.Copyright().isEmpty());
    EXPECT_TRUE(srgb.CheckTransform(iecmsRGB48));
    EXPECT_FALSE(srgb.CheckTransform(iecmsCMYK));
    EXPECT_TRUE(TIEICC().CheckTransform(iecmsCMYK));
}

TEST(IccProfile, TransformsRowsBetweenProfiles)
{
    TIEICC srgb, adobe;
    srgb.Assign_sRGBProfile();
    adobe.Assign_AdobeRGB1998();

    TRGB levels[256], output[256];
    for (int i = 0; i < 256; ++i)
        levels[i] = { uint8_t(i), uint8_t(255 - i), uint8_t(i) };
    ASSERT_TRUE(srgb.Transform(srgb, iecmsBGR, iecmsBGR, levels, output, 256));
    EXPECT_TRUE(std::equal(levels, levels + 256, output)); // nothing changes on the way to itself

    // Pure green of sRGB lies inside the wider space.
    srgb.FreeTransform();
    EXPECT_TRUE(srgb.IsApplied());
    const TRGB green = { 0, 255, 0 };
    ASSERT_TRUE(srgb.Transform(adobe, iecmsBGR, iecmsBGR, &green, output, 1));
    EXPECT_NEAR(output[0].r, 144, 1);
    EXPECT_EQ(output[0].g, 255);
    EXPECT_NEAR(output[0].b, 60, 1);
    EXPECT_FALSE(adobe.Transform(srgb, iecmsCMYK, iecmsBGR, levels, output, 1));
}

TEST(IccProfile, DamagedProfilesKeepTheirBytes)
{
    TIEICC srgb;
    srgb.Assign_sRGBProfile();
    for (const qsizetype size : { qsizetype(0), qsizetype(1), qsizetype(128), qsizetype(140), qsizetype(400) }) {
        TIEICC cut;
        cut.LoadFromBuffer(srgb.Raw().first(size));
        EXPECT_FALSE(cut.Transform(srgb, iecmsBGR, iecmsBGR, nullptr, nullptr, 0));
        EXPECT_EQ(cut.RawLength(), size);
        EXPECT_EQ(cut.InputColorSpace().isEmpty(), size <= 128);
    }
    // A tag that begins inside the profile and ends outside it.
    QByteArray bytes = srgb.Raw();
    bytes.replace(132 + 8, 4, QByteArray("\0\x7F\xFF\xFF", 4));
    TIEICC outside;
    outside.LoadFromBuffer(bytes);
    EXPECT_TRUE(outside.Description().isEmpty());

    TIEMemoryStream stream;
    ASSERT_TRUE(srgb.SaveToStream(stream, false));
    stream.seek(0);
    ASSERT_TRUE(outside.LoadFromStream(stream, false));
    EXPECT_EQ(outside.Raw(), srgb.Raw());
}

TEST(IccProfile, ConvertsBitmapsOrLeavesThemAlone)
{
    TIEICC srgb;
    srgb.Assign_sRGBProfile();
    TIEBitmap bitmap(3, 2, ie48RGB);
    bitmap.Scanline<TRGB48>(1)[2] = { 0xFF00, 0x8080, 0 };
    ASSERT_TRUE(srgb.ConvertBitmap(bitmap, ie24RGB, srgb));
    EXPECT_EQ(bitmap.PixelFormat(), ie24RGB);
    EXPECT_LE(std::abs(bitmap.GetPixels(2, 1).g - 128), 1);

    TIEBitmap palette(3, 2, ie8p);
    EXPECT_FALSE(srgb.ConvertBitmap(palette, ie24RGB, srgb));
    EXPECT_EQ(palette.PixelFormat(), ie8p);
}

TEST(IccProfile, ThereAndBackKeepsTheBrightness)
{
    TIEICC srgb, adobe;
    srgb.Assign_sRGBProfile();
    adobe.Assign_AdobeRGB1998();
    std::vector<TRGB> before(3000), colors;
    for (size_t i = 0; i < before.size(); ++i)
        before[i] = { uint8_t(90 + i * 7 % 61), uint8_t(90 + i * 31 % 67), uint8_t(90 + i * 13 % 71) };
    colors = before;
    for (int i = 0; i < 5; ++i) {
        ASSERT_TRUE(srgb.Transform(adobe, iecmsBGR, iecmsBGR, colors.data(), colors.data(), int(colors.size())));
        ASSERT_TRUE(adobe.Transform(srgb, iecmsBGR, iecmsBGR, colors.data(), colors.data(), int(colors.size())));
    }
    int brighter = 0;
    for (size_t i = 0; i < before.size(); ++i)
        brighter += colors[i].r + colors[i].g + colors[i].b - before[i].r - before[i].g - before[i].b;
    EXPECT_NEAR(brighter / 3.0 / double(before.size()), 0, 0.2);
}
