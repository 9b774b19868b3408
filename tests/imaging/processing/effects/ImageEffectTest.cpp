#include "imaging/processing/effects/ImageEffect.h"

#include "imaging/bitmap/Exception.h"
#include "platform/ByteReader.h"
#include "platform/Streams.h"

#include <gtest/gtest.h>

namespace {

QByteArray Saved(const TIEImageEffect& effect)
{
    TIEMemoryStream stream;
    effect.SaveToStream(stream);
    return stream.data();
}

TIEImageEffect Loaded(const QByteArray& bytes)
{
    TIEBlockStream stream(bytes);
    TIEImageEffect effect;
    effect.LoadFromStream(stream);
    return effect;
}

TIEImageEffect EffectOf(const QString& text)
{
    TIEImageEffect effect;
    effect.SetAsString(text);
    return effect;
}

const struct
{
    const char *Line, *Log, *User;
} Samples[] = {
    { "ALL/1", "All", "All" },
    { "CON/0/20/-5", "Contrast 20 Brightness -5", "Contrast +20/Brightness -5" },
    { "HSL/1/1/2/3", "HSL 1 2 3", "Adjust HSL" },
    { "FLT/1/1,2,1,2,-4,2,1,2,1/8", "Filter 1/82/81/82/8-4/82/81/82/81/8", "Convolution Filter" },
    { "EQU/1/1, 2, 3/250, 251, 252/4, 5, 6/7, 8, 9/true/false/true/false/false",
        "Threshold 1, 2, 3 250, 251, 252 HistEqualize 4, 5, 6 7, 8, 9 (Equalize)", "Adjust Histogram" },
    { "MAP/1/1/2/3/4/5, 6, 7/8/false", "Bumpmap 1 2 3 4 8 5, 6, 7", "Bump Map" },
    { "LEN/1/1/2/3/4/1.25/true", "Lens 1 2 3 4 1.25", "Lens" },
    { "MOR/1/2/5", "Morph 5 2", "Morphing Filter" },
    { "ROT/1/12.6/true/0/clRed/3/true/false", "Rotate 12.6 Flip Horizontal", "Rotate -13°, Flip Horizontal" },
    { "FFT/1/1/2/3/4/false", "FFT  RGB ", "FFT" },
    { "GAM/1/2.2/true/false/true", "GammaCorrection 2.2 RB", "Gamma Correction" },
    { "SHP/1/5/3/true", "Auto Sharpen", "Auto Sharpen" },
    { "SIZ/1/30/40/false/5/true", "Resize - 30% / 40%", "Resize - 30% / 40%" },
    { "SHD/1/4/6/5/$00102030", "Add Inner Shadow 4 6", "Add Inner Shadow" },
    { "ENH/1/1/2/3/4/0.5/6", "Auto-Enhancement", "Auto-Enhance - Tone Mapping" },
    { "CRP/1/1/2/3/-4/clWhite/-1/40", "Crop 1,2,3,-4", "Crop" },
    { "CRV/1/2/0,0,99,120,255,255", "Color curve adjustment", "Color Curve" },
    { "LEV/1/1/100/200/4/250", "AdjustLevels, In 1 100 200, Out 4 250", "Levels" },
    { "SMO/1/7/4", "Smoothing 4", "Smoothing - Median" },
    { "PIX/1/0.05", "Pixelize 5%", "Pixelize" },
    { "TRN/1/0/2/3/255/5/true/6", "SetTransparentColor: clRed", "Transparency" },
    { "TRN/1/2/2/3/255/5/true/6/0.5/7", "RemoveChromaKey at 2,3: ", "Transparency" },
    { "COL/1/2/100/50/1.5", "Colorize", "Colorize" },
    { "EFF/1/0/1/2/3/true/4/5/6/0.5/clBlue/true/7/8", "Wave 1 2 3 1", "Wave" },
};

} // namespace

TEST(ImageEffect, LinesSurviveStreamsAndGroupCopiesAndAreDescribed)
{
    for (const auto& sample : Samples) {
        const TIEImageEffect effect = EffectOf(sample.Line);
        EXPECT_TRUE(effect.ValidEffect());
        EXPECT_EQ(effect.AsString().toStdString(), sample.Line);
        EXPECT_EQ(Loaded(Saved(effect)).AsString().toStdString(), sample.Line);
        EXPECT_EQ(effect.Description(true).toStdString(), sample.Log);
        EXPECT_EQ(effect.Description(false).toStdString(), sample.User);

        TIEImageEffect copy;
        copy.AssignEx(effect, TPreviewEffects(peAll).Without(effect.Operation));
        EXPECT_EQ(Saved(copy), Saved({})) << sample.Line;
        copy.AssignEx(effect, effect.Operation);
        EXPECT_EQ(copy.Description(true), effect.Operation == peAll ? "All" : "Color curve adjustment");
        copy.Operation = effect.Operation;
        EXPECT_EQ(copy.Description(true).toStdString(), sample.Log);
    }
}

TEST(ImageEffect, RecordHasItsFieldsInPlace)
{
    const QByteArray bytes = Saved({});
    ASSERT_EQ(bytes.size(), 485);
    EXPECT_EQ(bytes.mid(8, 7), "IEPREVS");
    const std::pair<int, int> numbers[] = { { 0, 13600 }, { 15, 18 }, { 46, -1 }, { 54, 9 }, { 66, 3 }, { 134, 1 },
        { 183, 150 }, { 207, 150 }, { 228, 10 }, { 270, 20 }, { 291, 1 }, { 316, 10 }, { 329, 3 }, { 345, -1 },
        { 378, 80 }, { 402, 4 }, { 436, 0xFFFFFF }, { 453, 30 }, { 469, 99 }, { 481, 42 } };
    for (const auto& [offset, value] : numbers)
        EXPECT_EQ(int(IELoadLE32(bytes.data() + offset)), value) << offset;
}

TEST(ImageEffect, ReadsOlderRecords)
{
    QByteArray old = Saved(EffectOf("TRN/1/0/0/0/0"));
    old.remove(424, 37).remove(402, 1).remove(241, 33); // transparency, shape, swirl and cartoon
    IEStoreLE32(old.data(), 13000);
    EXPECT_EQ(Loaded(old).Operation, peOtherColor);

    // Without a version, and not at the stream's start
    const QByteArray now = Saved(EffectOf("CON/1/7/8"));
    const QByteArray oldest = "skipped" + now.mid(74, 96) + now.mid(175, 49) + now.mid(228, 13) + now.mid(274, 16)
        + now.mid(305, 8) + now.mid(316, 8) + now.mid(333, 17);
    TIEBlockStream stream(oldest);
    stream.seek(7);
    TIEImageEffect effect = EffectOf("SIZ/1/30/40/false/5/false");
    effect.LoadFromStream(stream);
    EXPECT_TRUE(stream.atEnd());
    EXPECT_EQ(effect.Contrast_Brightness, 8);
    EXPECT_EQ(effect.Sharpen_Size, 4);
    EXPECT_EQ(effect.Resize_Height, 30);
    EXPECT_TRUE(effect.Resize_ByPercent);
}

TEST(ImageEffect, RefusesDamagedRecords)
{
    for (const int offset : { 4, 9, 15, 54, 402, 405, 481 }) {
        QByteArray bytes = Saved({});
        bytes[offset] = 0x7F;
        EXPECT_THROW(Loaded(bytes), EIEException) << offset;
    }
    EXPECT_THROW(Loaded(Saved({}).left(300)), EIEException);
}

TEST(ImageEffect, TextsFallBackOrFail)
{
    EXPECT_EQ(TIEImageEffect().AsString(), "CRV/1/0/");
    EXPECT_EQ(EffectOf("con/0/50").AsString(), "CON/0/50/0");
    EXPECT_EQ(EffectOf("19/maybe").AsString(), "LEV/1/0/128/255/0/255");
    EXPECT_EQ(EffectOf("SHD/T/x/1/99/#f80").AsString(), "SHD/1/3/1/3/$000088FF");
    EXPECT_FALSE(EffectOf("XYZ/1").ValidEffect());
    EXPECT_FALSE(EffectOf("CON").ValidEffect());
    EXPECT_THROW(EffectOf("rot/0/90"), EIEException);

    TIEImageEffect effect(peFFT);
    EXPECT_EQ(effect.GetProperty("ipp_lens_ref\n"), "1.7");
    EXPECT_EQ(effect.GetProperty("UserFilter_Values11"), "1");
    EXPECT_THROW(effect.GetProperty("UserFilter_Values31"), EIEException);
    EXPECT_THROW(effect.GetProperty(""), EIEException);
    EXPECT_TRUE(effect.MatchesProperty("Smooth_Radius", "3"));
    EXPECT_FALSE(effect.MatchesProperty("nothing", ""));

    const uint32_t plain = effect.AsHash();
    effect.FFT_Selection = "zone";
    EXPECT_NE(effect.AsHash(), plain);
    EXPECT_EQ(Loaded(Saved(effect)).FFT_Selection, "zone");
    effect.SetProperty("FFT_Left", "-1");
    EXPECT_EQ(effect.AsHash(), plain);
}
