#include "imaging/processing/effects/ApplyEffect.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/processing/effects/EffectDraft.h"
#include "imaging/processing/effects/EffectsChain.h"
#include "imaging/processing/engine/Proc.h"
#include "imaging/processing/resample/Resample.h"
#include "imaging/view/View.h"
#include "platform/Streams.h"
#include "tests/support/Pictures.h"

namespace {

TIEImageEffect Parsed(const QString& text)
{
    TIEImageEffect effect;
    effect.SetAsString(text);
    return effect;
}

TIEBitmap With(TIEBitmap bitmap, const QStringList& lines)
{
    for (const QString& line : lines)
        EXPECT_TRUE(IEApplyEffect(bitmap, Parsed(line))) << line.toStdString();
    return bitmap;
}

double MeanDifference(const TIEBitmap& a, const TIEBitmap& b)
{
    double sum = 0;
    for (int y = 0; y < a.Height(); ++y)
        for (int i = 0; i < a.Width() * 3; ++i)
            sum += std::abs(a.Scanline(y)[i] - b.Scanline(y)[i]);
    return sum / (a.Width() * a.Height() * 3);
}

const QString Brighter = "CON/1/0/30", Negative = "COL/1/3", Gamma = "GAM/1/2/1/1/1";

} // namespace

TEST(ApplyEffect, EveryEffectChangesEveryFormat)
{
    QStringList lines = { Brighter, Gamma, "HSV/1/90/0/20", "HSL/1/0/0/20", "RGB/1/40/0/0", "FLT/1/1,1,1,1,1,1,1,1,1/9",
        "EQU/1/9,9,9/200,200,200/0,0,0/255,255,255/1", "MAP/1/9/9/20/20/255,255,255/0", "LEN/1/12/12/20/20/2",
        "MOR/1/2/1", "ROT/1/10/1/1/0/2/1/1", "FFT/1/70/70/90/90/0", "SHP/1/10/4/0", "SIZ/1/50/50/1/9/1",
        "SHD/1/3/3/3/0", "ENH/1/0/20/25/5", "ENH/1/1/0/0/0/0.35/80", "CRP/1/0/0/0/0/0/0/0", "CRV/1/0/0,255,255,0|x",
        "LEV/1/0/60/255/40", "SMO/1/2/3", "SMO/1/4/90", "SMO/1/5/3", "SMO/1/6/3", "SMO/1/7/3", "SMO/1/8/9", "PIX/1/0.2",
        "TRN/1/1/3/3/0/90/0/1", Negative };
    for (const char method : { '0', '1', '2', '3', '4', '5' })
        lines += QStringLiteral("EFF/1/%1/3/5/0/0/-1/-1/-1/1/0/0/2/3").arg(method);
    for (const TIEPixelFormat format : { ie24RGB, ie32RGB, ie8g, ie48RGB }) {
        const TIEBitmap picture = NoisyPicture(26, 24, format);
        for (const QString& line : lines) {
            TIEBitmap result = With(picture, { line });
            result.SetPixelFormat(format);
            EXPECT_FALSE(SamePicture(result, picture)) << line.toStdString() << " " << IEPixelFormatName(format);
        }
    }
}

TEST(ApplyEffect, SizesAndRefusals)
{
    const TIEBitmap picture = NoisyPicture(21, 10);
    for (const auto& [line, size] :
        { std::pair("SIZ/1/50/50/0/9/1", QSize(10, 5)), { "SIZ/1/42/100/1/9/0", { 42, 20 } },
            { "CRP/1/1/2/-3/4/0", { 23, 4 } }, { "ROT/1/90/0/1/0", { 10, 21 } } }) {
        const TIEBitmap result = With(picture, { line });
        EXPECT_EQ(QSize(result.Width(), result.Height()), size) << line;
    }
    for (const char* line : { "ALL/1", "CRP/1/0/0/0/0/0", "CRP/1/15/0/15/0/0", "SMO/1/9/3" }) {
        TIEBitmap result = picture;
        EXPECT_FALSE(IEApplyEffect(result, Parsed(line))) << line;
        EXPECT_TRUE(SamePicture(result, picture));
    }
}

TEST(ApplyEffect, SmoothingTakesNoiseAndKeepsEdgesWhereItSaysSo)
{
    const TIEBitmap noise = NoisyPicture(40, 30);
    const TIEBitmap picture = PictureOfLevels(
        40, 30, [&](int x, int y, int) { return (x < 20 ? 60 : 180) + noise.GetPixels(x, y).r % 21 - 10; });
    const auto roughness = [](const TIEBitmap& bitmap) {
        int sum = 0;
        for (int y = 5; y < 25; ++y)
            for (int x = 5; x < 15; ++x)
                sum += std::abs(LevelAt(bitmap, x, y, 0) - LevelAt(bitmap, x + 1, y, 0));
        return sum;
    };
    for (const auto& [line, keepsEdge] : { std::pair("SMO/1/4/12", true), { "SMO/1/5/5", false },
             { "SMO/1/6/9", false }, { "SMO/1/7/5", true }, { "SMO/1/8/6", true } }) {
        const TIEBitmap smooth = With(picture, { line });
        EXPECT_LT(roughness(smooth), roughness(picture) / 2) << line;
        EXPECT_EQ(LevelAt(smooth, 20, 15, 0) - LevelAt(smooth, 19, 15, 0) > 90, keepsEdge) << line;
    }
    TIEBitmap point(9, 9);
    point.SetPixels(0, 4, { 90, 180, 255 });
    point = With(point, { "SMO/1/5/3" });
    EXPECT_EQ(point.GetPixels(0, 3), (TRGB { 20, 40, 57 })); // counted twice at the edge
    EXPECT_EQ(point.GetPixels(1, 5), (TRGB { 10, 20, 28 }));
    EXPECT_EQ(point.GetPixels(2, 4), (TRGB { 0, 0, 0 }));
    TIEBitmap steps = PictureOfLevels(9, 1, [](int x, int, int c) { return x == 4 ? 255 : 10 * x + c; });
    steps = With(steps, { "SMO/1/7/3" });
    EXPECT_EQ(
        std::tuple(steps.GetPixels(3, 0).b, steps.GetPixels(4, 0).r, steps.GetPixels(8, 0).g), std::tuple(30, 52, 81));
}

TEST(ApplyEffect, SmoothingSeesNoHiddenColors)
{
    TIEBitmap onBlack = NoisyPicture(24, 18, ie24RGB, true), onWhite = onBlack;
    const auto forPixels = [&](bool seen, const auto& visit) {
        for (int y = 0; y < onBlack.Height(); ++y)
            for (int x = 0; x < onBlack.Width(); ++x)
                if (seen == (AlphaAt(onBlack, x, y) > 0))
                    visit(x, y);
    };
    forPixels(false, [&](int x, int y) {
        onBlack.SetPixels(x, y, {});
        onWhite.SetPixels(x, y, { 255, 255, 255 });
    });
    for (const char* line : { "SMO/1/4/12", "SMO/1/5/5", "SMO/1/7/5", "SMO/1/8/6" }) {
        const TIEBitmap a = With(onBlack, { line }), b = With(onWhite, { line });
        forPixels(true, [&](int x, int y) { ASSERT_EQ(a.GetPixels(x, y), b.GetPixels(x, y)) << line; });
    }
}

TEST(ApplyEffect, DraftsLookLikeTheResult)
{
    TIEBitmap picture = NoisyPicture(12, 8);
    IEResampleBitmapInPlace(picture, rfBicubic, 480, 320);
    const TIEEffectSubject subject(picture, { 0, 0, 480, 320 }, nullptr);
    TIEEffectDrafter drafter;
    for (const char* line : { "LEN/1/300/120/240/200/2", "CRP/1/40/80/120/-20/0", "SMO/1/2/20", "MOR/1/0/12",
             "EFF/1/4/0/0/0/0/200/160/120/0.4/0", "EFF/1/0/20/60/0/0/0/0/0/0/0" }) {
        const auto draft = drafter.Draft(subject, Parsed(line), { 0, 0, 480, 320 }, 0.25, { 120, 100 });
        ASSERT_TRUE(draft) << line;
        TIEBitmap result = *subject.Result(Parsed(line));
        EXPECT_EQ(draft->ResultSize, QSize(result.Width(), result.Height()));
        IEResampleBitmapInPlace(result, rfFastLinear, draft->Picture.Width(), draft->Picture.Height());
        EXPECT_LT(MeanDifference(draft->Picture, result), 3) << line;
    }
    EXPECT_FALSE(drafter.Draft(subject, peSharpen, { 0, 0, 480, 320 }, 0.25, { 120, 100 }));

    const TIEImageEffect contrast = Parsed("CON/1/20/5");
    const auto corner = drafter.Draft(subject, contrast, { 0, 0, 60, 50 }, 2, { 120, 100 });
    EXPECT_TRUE(SamePicture(corner->Picture, IECopyOfArea(*subject.Result(contrast), { 0, 0, 60, 50 })));
}

TEST(ApplyEffect, EngineLogsAndMakesOneUndoEntry)
{
    TIEView view;
    view.CurrentBitmap() = NoisyPicture(8, 8);
    TIEImageEffectsList list;
    for (const QString& line : { Brighter, QString("GAM/0/2/1/1/1"), Negative })
        list.Add(line);
    TZidarUdProc& proc = view.Proc();
    TIEBitmap other = view.CurrentBitmap();
    EXPECT_EQ(proc.ApplyPreviews(&other, &list, 0, -1), "Contrast 0 Brightness 30, Negative");
    EXPECT_FALSE(proc.CanUndo());
    proc.ApplyPreviews(view, &list, 0, 9);
    EXPECT_TRUE(SamePicture(view.CurrentBitmap(), With(NoisyPicture(8, 8), { Brighter, Negative })));
    EXPECT_EQ(proc.UndoCaption(0), "Contrast 0 Brightness 30, Negative");
    proc.IPDialogParams().Operation = peAll;
    EXPECT_EQ(proc.ApplyPreviews(), "");
    EXPECT_EQ(proc.UndoCaption(0), "Image Effects");
    EXPECT_THROW(proc.ApplyPreviews(nullptr, nullptr, 0, 0), EIEException);
}

TEST(EffectsChain, RunsOnlyWhatChanged)
{
    const TIEBitmap picture = NoisyPicture(8, 8);
    TIEBitmap bitmap = picture;
    TIEImageEffectsList& chain = bitmap.EffectsChain();
    EXPECT_THROW(chain.Apply(), EIEException);
    bitmap.SetEffectsChain_Enabled(true);
    chain.Add(Brighter);
    chain.Add(Gamma);
    EXPECT_TRUE(chain.Update());
    EXPECT_FALSE(chain.Update());

    bitmap.Fill(clWhite); // shows whether the base image is taken again
    chain.Add(Negative);
    chain.Update();
    EXPECT_EQ(bitmap.GetPixels(3, 3), TRGB());
    chain.Delete(0);
    chain.Update();
    EXPECT_TRUE(SamePicture(bitmap, With(picture, { Gamma, Negative })));
    chain.Item(chain.EffectToIndex(peGamma, "GammaCorrection_Red", true)).Enabled = false;
    chain.Update();
    EXPECT_TRUE(SamePicture(bitmap, With(picture, { Negative })));
    EXPECT_EQ(chain.Description(), "Negative");
    bitmap.SetEffectsChain_Enabled(false);
    EXPECT_TRUE(SamePicture(bitmap, picture));
    EXPECT_THROW(chain.CurrentItem(), EIEException);
}

TEST(EffectsChain, FollowsItsView)
{
    TIEView view;
    TIEBitmap& bitmap = view.CurrentBitmap() = NoisyPicture(8, 8);
    bitmap.EffectsChain().Apply(Brighter);
    EXPECT_FALSE(bitmap.EffectsChain_Enabled());
    EXPECT_TRUE(SamePicture(bitmap, With(NoisyPicture(8, 8), { Brighter })));
    ASSERT_TRUE(view.Proc().CanUndo());
    EXPECT_EQ(view.Proc().UndoCaption(0), "Apply Effects");
    view.Proc().Undo();

    bitmap.SetEffectsChain_Enabled(true);
    bitmap.EffectsChain().Add(Gamma);
    bitmap.UpdateEffectsChain();
    view.Proc().Negative();
    EXPECT_EQ(bitmap.EffectsChain().Count(), 0);
    bitmap.EffectsChain().Update(true);
    EXPECT_TRUE(SamePicture(bitmap, With(NoisyPicture(8, 8), { Gamma, Negative })));
    view.IOBitmapChanged();
    EXPECT_FALSE(bitmap.EffectsChain_Enabled());
}

TEST(EffectsChain, LoadsAllOrNothing)
{
    TIEImageEffectsList list, other;
    list.Add(Brighter);
    list.Add(Negative);
    other.Add(peLens);
    other.Assign(list, true);
    EXPECT_EQ(other.Description("|"), "Lens|Brightness +30|Negative");

    TIEMemoryStream stream;
    list.SaveToStream(stream);
    EXPECT_EQ(stream.size(), 19 + 2 * 485 + 4);
    stream.buffer().chop(9);
    stream.seek(0);
    EXPECT_THROW(other.LoadFromStream(stream), EIEException);
    EXPECT_EQ(other.Count(), 3);
    EXPECT_THROW(other.Add("XYZ/1"), EIEException);
}

TEST(EffectSubject, HalfSelectedHolesMixInNoHiddenColor)
{
    TIEBitmap holes(6, 4), red(6, 4);
    holes.Fill(clBlack, 0);
    red.Fill(IEMakeColor(255, 0, 0));
    TIEMask half;
    ASSERT_TRUE(half.AllocateBits(6, 4, 8));
    half.DrawRectangle({ 0, 0, 6, 4 }, 128);
    const QRect all(0, 0, 6, 4);
    TIEEffectSubject(holes, all, &half).KeepUnselected(Parsed(Negative), all, holes, red);
    EXPECT_EQ(red.GetPixels(2, 2), (TRGB { 0, 0, 255 }));
    EXPECT_EQ(AlphaAt(red, 2, 2), 128);
}
