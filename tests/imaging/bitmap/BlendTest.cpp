#include "imaging/bitmap/Blend.h"
#include "imaging/bitmap/ColorModels.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

namespace {

int Blended(TIERenderOperation operation, int source, int destination)
{
    const TRGB s { uint8_t(source), uint8_t(source), uint8_t(source) };
    TRGB d { uint8_t(destination), uint8_t(destination), uint8_t(destination) };
    BlendPixel(&s, &d, operation, 0);
    EXPECT_TRUE(d.r == d.g && d.g == d.b);
    return d.r;
}

TRGB Blended(TIERenderOperation operation, TRGB source, TRGB destination, int row = 0)
{
    BlendPixel(&source, &destination, operation, row);
    return destination;
}

} // namespace

TEST(Blend, GivesTheLevelsOfEachOperation)
{
    struct
    {
        TIERenderOperation Operation;
        int Source, Destination, Result;
    } const cases[] = {
        { ielNormal, 7, 9, 7 },
        { ielAdd, 200, 100, 255 },
        { ielSub, 10, 250, 240 },
        { ielDiv, 0, 99, 99 },
        { ielMul, 255, 255, 254 },
        { ielScreen, 100, 100, 160 },
        { ielNegation, 200, 100, 210 },
        { ielExclusion, 255, 255, 2 },
        { ielOverlay, 200, 100, 156 },
        { ielHardLight, 200, 100, 189 },
        { ielSoftLight, 10, 255, 255 },
        { ielSoftLight, 255, 64, 127 },
        { ielXFader, 200, 100, 134 },
        { ielColorEdge, 255, 0, 255 },
        { ielColorBurn, 0, 255, 0 },
        { ielColorBurn, 200, 200, 185 },
        { ielInverseColorDodge, 100, 155, 255 },
        { ielInverseColorBurn, 200, 0, 0 },
        { ielSoftDodge, 200, 100, 185 },
        { ielSoftDodge, 255, 0, 255 },
        { ielSoftBurn, 100, 100, 82 },
        { ielReflect, 100, 100, 64 },
        { ielGlow, 100, 255, 255 },
        { ielFreeze, 200, 200, 240 },
        { ielEat, 200, 0, 0 },
        { ielSubtractive, 100, 100, 0 },
        { ielInterpolation, 0, 0, 0 },
        { ielInterpolation, 255, 255, 255 },
        { ielStamp, 200, 10, 154 },
        { ielLuminosity2, 255, 40, 255 },
    };
    for (const auto& c : cases)
        EXPECT_EQ(Blended(c.Operation, c.Source, c.Destination), c.Result) << "operation " << int(c.Operation);
}

TEST(Blend, MixesColoursByTheirParts)
{
    const TRGB red { 0, 0, 255 }, paleBlue { 255, 192, 128 }, gray { 90, 90, 90 };
    EXPECT_EQ(Blended(ielRed, red, paleBlue), (TRGB { 255, 192, 255 }));
    EXPECT_EQ(Blended(ielStereoColor, gray, red), (TRGB { 90, 90, 255 }));
    EXPECT_EQ(Blended(ielStereoRedGreen, gray, red), (TRGB { 0, 90, 255 }));
    EXPECT_EQ(Blended(ielStereoBW, gray, red), (TRGB { 90, 90, 53 }));
    EXPECT_EQ(Blended(ielSaturation, gray, red), (TRGB { 128, 128, 128 }));
    EXPECT_EQ(Blended(ielColor, red, gray), (TRGB { 0, 0, 180 }));
    EXPECT_EQ(Blended(ielLuminosity, gray, red), (TRGB { 0, 0, 180 }));
    for (const int row : { 3, 4 }) {
        EXPECT_EQ(Blended(ielStereoEven, red, gray, row), row == 4 ? red : gray);
        EXPECT_EQ(Blended(ielStereoOdd, red, gray, row), row == 3 ? red : gray);
    }
}

TEST(ColorModels, ConvertThereAndBack)
{
    double h = 1, s = 1, l = 1;
    IEColorToHSL({ 90, 90, 90 }, h, s, l);
    EXPECT_EQ(h, 0);
    EXPECT_EQ(s, 0);
    int worstHSV = 0;
    for (int i = 0; i < 4096; ++i) {
        const TRGB color { uint8_t(i % 16 * 17), uint8_t(i / 16 % 16 * 17), uint8_t(i / 256 * 17) };
        TRGB back;
        IEColorToHSL(color, h, s, l);
        IEHSLToColor(back, h, s, l);
        EXPECT_EQ(back, color);
        int hue = 0, saturation = 0, value = 0;
        IERGBToHSV8(color.r, color.g, color.b, hue, saturation, value);
        IEHSV8ToRGB(hue, saturation, value, back.r, back.g, back.b);
        for (const int difference : { back.r - color.r, back.g - color.g, back.b - color.b })
            worstHSV = std::max(worstHSV, std::abs(difference));
    }
    EXPECT_LE(worstHSV, 5); // whole degrees

    TRGB negative, wrapped;
    IEHSVToRGB(negative, -30, 150, 99);
    IEHSVToRGB(wrapped, 330, 99, 99);
    EXPECT_EQ(negative, wrapped);
    TRGB video;
    IEYCbCrToRGB(16, 128, 128, video);
    EXPECT_EQ(video, (TRGB { 0, 0, 0 }));
    IEYCbCrToRGB(235, 128, 128, video);
    EXPECT_EQ(video, (TRGB { 255, 255, 255 }));
}
