// The numbers that operations on tone and colour give.
#include "imaging/processing/alpha/ChromaKey.h"
#include "imaging/processing/alpha/Transparency.h"
#include "imaging/processing/colour/ReduceColors.h"
#include "imaging/processing/engine/Proc.h"
#include "imaging/view/View.h"
#include "tests/support/Pictures.h"

#include <set>

namespace {

using P = TZidarUdProc&;

constexpr TRGB Rgb(int r, int g, int b)
{
    return TColor2TRGB(IEMakeColor(r, g, b));
}

TIEBitmap Plain(int width, int height, TRGB color)
{
    TIEBitmap bitmap;
    EXPECT_TRUE(bitmap.Allocate(width, height, ie24RGB, TRGB2TColor(color)));
    return bitmap;
}

} // namespace

TEST(Tone, SinglePixels)
{
    const struct
    {
        TRGB From, To;
        std::function<void(P)> Run;
    } cases[] = {
        { Rgb(90, 90, 90), Rgb(90, 90, 90), [](P p) { p.HSLvar(0, 50, 0); } },
        { Rgb(100, 100, 100), Rgb(150, 100, 50), [](P p) { p.HSLvar(30, 50, 0); } },
        { Rgb(255, 0, 0), Rgb(0, 0, 255), [](P p) { p.HSLvar(-120, 0, 0); } },
        { Rgb(255, 255, 255), Rgb(255, 255, 255), [](P p) { p.HSVvar(0, 40, 100); } },
        { Rgb(255, 0, 0), Rgb(255, 255, 0), [](P p) { p.HSVvar(60, 0, 0); } },
        { Rgb(3, 2, 2), Rgb(106, 104, 104), [](P p) { p.HSLvar(0, 0, 40); } }, // the noise of a dark photo
        { Rgb(3, 2, 2), Rgb(106, 104, 104), [](P p) { p.HSVvar(0, 0, 40); } },
        { Rgb(40, 0, 0), Rgb(162, 82, 82), [](P p) { p.HSLvar(0, 0, 40); } },
        { Rgb(0, 0, 0), Rgb(255, 128, 0), [](P p) { p.HSLvar(30, 100, 50); } }, // a black logo
        { Rgb(0, 0, 1), Rgb(254, 127, 3), [](P p) { p.HSLvar(30, 100, 50); } },
        { Rgb(200, 100, 50), Rgb(117, 117, 117), [](P p) { p.ConvertToGray(); } },
        { Rgb(200, 100, 50), Rgb(204, 160, 116), [](P p) { p.ConvertToSepia(300); } },
        { Rgb(0, 1, 255), Rgb(1, 1, 255), [](P p) { p.Threshold2(0, 255, true, true, true); } },
        { Rgb(0, 1, 255), Rgb(0, 1, 255), [](P p) { p.Threshold2(50, 99, false, false, false); } },
        { Rgb(10, 20, 21), Rgb(1, 20, 6),
            [](P p) { p.Threshold(Rgb(10, 10, 10), Rgb(20, 20, 20), Rgb(1, 2, 3), Rgb(4, 5, 6)); } },
        { Rgb(0, 77, 255), Rgb(255, 178, 0), [](P p) { p.AdjustLevels(0, 128, 255, 255, 0); } },
        { Rgb(64, 0, 255), Rgb(198, 0, 255), [](P p) { p.AdjustLevels(0, 64, 255); } },
        { Rgb(55, 105, 255), Rgb(0, 128, 255), [](P p) { p.HistEqualize(Rgb(55, 55, 55), Rgb(128, 128, 128)); } },
        { Rgb(64, 64, 64), Rgb(128, 64, 64), [](P p) { p.GammaCorrect(2, iecRed); } },
        { Rgb(9, 9, 9), Rgb(255, 9, 0), [](P p) { p.IntensityRGBAll(300, 0, -300); } },
        { Rgb(100, 1, 0), Rgb(175, 2, 191), [](P p) { p.Merge(Plain(1, 1, Rgb(200, 2, 255)), 25); } },
        { Rgb(90, 110, 100), Rgb(1, 2, 3), [](P p) { p.CastColorRange(Rgb(100, 100, 100), Rgb(1, 2, 3), 10); } },
        { Rgb(89, 110, 100), Rgb(89, 110, 100), [](P p) { p.CastColorRange(Rgb(100, 100, 100), Rgb(1, 2, 3), 10); } },
    };
    for (const auto& one : cases) {
        TIEBitmap bitmap = Plain(3, 2, one.From);
        TZidarUdProc proc(bitmap);
        one.Run(proc);
        EXPECT_EQ(bitmap.GetPixels(2, 1), one.To) << "case " << &one - cases;
    }
}

TEST(Tone, MergingMixesWhatIsSeen)
{
    for (const int alpha : { 0, 128, 255 }) {
        TIEBitmap bitmap(3, 2, ie24RGB);
        bitmap.Fill(IEMakeColor(0, 100, 200), alpha);
        TZidarUdProc(bitmap).Merge(Plain(3, 2, Rgb(255, 255, 255)), 50);
        bitmap.RemoveAlphaChannel(true, clWhite);
        EXPECT_NEAR(bitmap.GetPixels(1, 1).r, 255 - alpha / 2, 1);
    }
}

TEST(Tone, APictureMergedWithItselfStaysItself)
{
    const TIEBitmap picture = NoisyPicture(23, 18, ie24RGB, true);
    for (const int percent : { 0, 13, 50, 99, 100 }) {
        TIEBitmap bitmap = picture;
        TZidarUdProc(bitmap).Merge(picture, percent);
        EXPECT_TRUE(SamePicture(bitmap, picture)) << percent;
    }
}

TEST(Tone, ContrastTurnsAroundTheWholeImagesAverage)
{
    TIEView view;
    view.CurrentBitmap().AssignEx(Plain(4, 4, Rgb(0, 40, 200)));
    view.CurrentBitmap().FillRect(0, 0, 3, 1, IEMakeColor(100, 40, 0));
    view.Select(0, 0, 1, 1);
    view.Proc().Contrast(-100);
    EXPECT_EQ(view.CurrentBitmap().GetPixels(0, 0), Rgb(50, 40, 100));
}

TEST(Tone, AutoEqualizeSpreadsALevelByItsSurroundings)
{
    TIEBitmap bitmap = Plain(16, 16, Rgb(10, 10, 10)); // spread over 0 to 127
    bitmap.FillRect(0, 8, 15, 15, IEMakeColor(40, 40, 40)); // over 127 to 255
    TZidarUdProc(bitmap).HistAutoEqualize();
    for (const auto& [y, level] : { std::pair(0, 10), { 7, 20 }, { 8, 127 }, { 15, 127 } })
        EXPECT_EQ(bitmap.GetPixels(5, y), Rgb(level, level, level)) << y;
}

TEST(Tone, ChannelsComeApartAndTogetherAgain)
{
    const TIEBitmap original = NoisyPicture(9, 5, ie24RGB, true);
    TIEBitmap bitmap = original, red, green, blue;
    TZidarUdProc proc(bitmap);
    proc.GetRGBChannel(&red, &green, &blue, ie8g);
    EXPECT_TRUE(SamePicture(*proc.GetRGBChannel(iecBlue, ie8g), blue));
    EXPECT_EQ(proc.GetRGBChannel(0)->GetPixels(3, 3).r, original.GetPixels(3, 3).b);
    TIEBitmap alpha;
    proc.GetRGBChannel(nullptr, nullptr, nullptr, &alpha, ie8g);
    EXPECT_EQ(QSize(alpha.Width(), alpha.Height()), QSize(9, 5));
    proc.SetFromRGBChannels(iecRed, blue);
    EXPECT_EQ(bitmap.GetPixels(3, 3).r, original.GetPixels(3, 3).b);
    proc.SetFromRGBChannels(red, green, blue);
    EXPECT_TRUE(SamePicture(bitmap, original));
    EXPECT_ANY_THROW(proc.SetFromRGBChannels(red, green, TIEBitmap(2, 2)));

    bitmap.Fill(IEMakeColor(0, 255, 0));
    double percent = 0;
    proc.GetRGBChannel(iecGreen, percent);
    EXPECT_NEAR(percent, 100, 1e-9);
    EXPECT_EQ(proc.GetHSVChannel(0)->GetPixels(0, 0).g, 120 * 255 / 359);
}

TEST(Tone, BlackAndWhite)
{
    TIEBitmap bitmap = Plain(11, 8, Rgb(20, 20, 20)); // level 5: the first five cells of the pattern
    TZidarUdProc proc(bitmap);
    proc.ConvertToBWOrdered();
    const std::set<std::pair<int, int>> white = { { 0, 0 }, { 4, 4 }, { 0, 4 }, { 4, 0 }, { 2, 2 } };
    for (int y = 0; y < 8; ++y)
        for (int x = 0; x < 11; ++x)
            EXPECT_EQ(bitmap.GetPixels(x, y).r == 255, white.contains({ x % 8, y })) << x << ", " << y;

    for (const auto& [asked, used] : { std::pair(-2, 200), { -1, 120 }, { 41, 41 } }) {
        bitmap.AssignEx(Plain(4, 4, Rgb(40, 40, 40)));
        bitmap.FillRect(0, 0, 3, 1, IEMakeColor(200, 200, 200));
        EXPECT_EQ(proc.ConvertToBWThreshold(asked), used);
        proc.ConvertTo24Bit();
        EXPECT_EQ(bitmap.Scanline<TRGB>(1)[3].r - bitmap.Scanline<TRGB>(2)[3].r, 255);
    }
}

TEST(Tone, ColourReduction)
{
    const TIEBitmap original = NoisyPicture(64, 48);
    TIEBitmap bitmap = original;
    TZidarUdProc proc(bitmap);
    proc.ConvertTo(2000);
    EXPECT_TRUE(SamePicture(bitmap, original));
    proc.ConvertTo(300, ieDithering);
    EXPECT_EQ(bitmap.PixelFormat(), ie24RGB);
    EXPECT_TRUE(proc.CalcImageNumColors() > 256 && proc.CalcImageNumColors() <= 300);

    const std::vector<TRGB> palette = IEMakePalette(ieptMedianCut, original);
    const TIEBitmap solid = IEDither(original, palette, iedtSolid);
    for (int x = 0; x < 64; ++x) {
        const auto nearest = std::ranges::min_element(palette, {}, [c = original.GetPixels(x, 9)](TRGB e) {
            return (e.r - c.r) * (e.r - c.r) + (e.g - c.g) * (e.g - c.g) + (e.b - c.b) * (e.b - c.b);
        });
        EXPECT_EQ(solid.Scanline(9)[x], nearest - palette.begin());
    }
    for (int dither = iedtOrdered4x4; dither <= iedtErrorDiffusion; ++dither) { // each keeps the average
        bitmap.AssignEx(Plain(32, 32, Rgb(64, 128, 190)));
        ASSERT_TRUE(proc.ConvertTo(ie8p, ieptFixedHalftone8, TIEDitherType(dither)));
        EXPECT_NEAR(proc.CalcAverageRGB().r, 64, 9) << dither;
        EXPECT_NEAR(proc.CalcAverageRGB().b, 190, 9) << dither;
    }
    EXPECT_FALSE(proc.ConvertTo(ie8p, std::span<const TRGB>(), iedtSolid));
}

TEST(Tone, ChromaKeyRemovesTheBackdropAndFeathersTheRest)
{
    for (const TIEPixelFormat format : { ie24RGB, ie32RGB }) {
        TIEBitmap bitmap = Plain(30, 30, Rgb(10, 220, 20));
        bitmap.FillRect(8, 8, 21, 21, IEMakeColor(200, 30, 30));
        bitmap.SetPixelFormat(format);
        const TIEBitmap original = bitmap;
        TZidarUdProc proc(bitmap);
        EXPECT_EQ(proc.GuessChromaKeyColor(), Rgb(10, 220, 20));
        proc.RemoveChromaKey(-1, 5, 0.21);
        EXPECT_TRUE(SamePicture(bitmap, original));
        proc.RemoveChromaKey(-1, -1, 0.21);
        EXPECT_EQ(bitmap.GetPixels(7, 15), Rgb(255, 255, 255));
        IEFeatherAlphaEdges(bitmap, TIEArea::Of(bitmap), 4, false);
        for (int i = 0; i <= 4; ++i) {
            EXPECT_EQ(AlphaAt(bitmap, 7 + i, 15), std::min(64 * i, 255));
            EXPECT_EQ(AlphaAt(bitmap, 15, 22 - i), std::min(64 * i, 255));
        }
        IEFeatherAlphaEdges(bitmap, TIEArea::Of(bitmap), 1000, false);
        EXPECT_EQ(AlphaAt(bitmap, 10, 15), 3);
    }
}

TEST(Tone, ChromaKeySelectsAndBrushes)
{
    const TIEChromaKey key = { Rgb(10, 220, 20) };
    TIEBitmap bitmap = Plain(12, 9, key.Color);
    bitmap.FillRect(4, 3, 5, 4, IEMakeColor(200, 30, 30));
    TIEMask mask;
    ASSERT_TRUE(mask.AllocateBits(12, 9, 8));
    IESelectChromaKey(bitmap, mask, key, 255, true);
    EXPECT_EQ(mask.Bounds(), QRect(4, 3, 2, 2));

    IEChromaKeyAlphaRect(bitmap, { -1, 0, 9, 9 }, key, true, 0, 7);
    EXPECT_EQ(AlphaAt(bitmap, 7, 4), 7);
    for (const QPoint kept : { QPoint(4, 4), { 7, 0 }, { 8, 4 } }) // no backdrop, outside the ellipse, beside it
        EXPECT_EQ(AlphaAt(bitmap, kept.x(), kept.y()), 255);
}

TEST(Tone, ClearAndCropAlongAnEllipse)
{
    TIEView view;
    TIEBitmap& bitmap = view.CurrentBitmap();
    bitmap.AssignEx(Plain(30, 30, Rgb(1, 2, 3)));
    view.SelectEllipse(5, 5, 24, 20);
    const QSize size = view.SelectionMask().Bounds().size();
    view.Proc().ClearSel(true, 0);
    EXPECT_EQ(bitmap.GetPixels(15, 12), TRGB());
    EXPECT_EQ(AlphaAt(bitmap, 15, 12), 0);
    view.Proc().Undo();
    view.Proc().CropSel(false, clWhite);
    EXPECT_EQ(QSize(bitmap.Width(), bitmap.Height()), size);
    EXPECT_EQ(bitmap.GetPixels(0, 0), Rgb(255, 255, 255));
    EXPECT_EQ(bitmap.GetPixels(10, 8), Rgb(1, 2, 3));
    EXPECT_FALSE(bitmap.HasAlphaChannel() || view.Selected());
    view.Proc().Undo();
    EXPECT_EQ(view.SelectionMask().Bounds().size(), size); // for another try
    view.Proc().Redo();
    EXPECT_FALSE(view.Selected());
}
