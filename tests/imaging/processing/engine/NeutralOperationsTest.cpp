// What changes no brightness on purpose keeps it, however often it is done: rounding has no side either.
#include "imaging/processing/engine/Proc.h"
#include "imaging/processing/filters/Median.h"
#include "imaging/view/View.h"
#include "tests/support/Pictures.h"

namespace {

using P = TZidarUdProc&;

// Levels of 108 to 148.
TIEBitmap Grain(TIEPixelFormat format, int alpha)
{
    uint32_t noise = 7;
    TIEBitmap bitmap = PictureOfLevels(
        160, 120, [&](int, int, int) { return 108 + int((noise = noise * 1664525 + 1013904223) >> 16) % 41; });
    bitmap.SetPixelFormat(format);
    if (alpha < 255)
        bitmap.AlphaChannel().Fill(IEMakeColor(alpha, alpha, alpha));
    bitmap.SynchronizeRGBA(false);
    return bitmap;
}

double Mean(const TIEBitmap& bitmap)
{
    double sum = 0;
    for (int y = 0; y < bitmap.Height(); ++y)
        for (int x = 0; x < bitmap.Width(); ++x) {
            const TRGB color = bitmap.GetPixels(x, y);
            sum += color.r + color.g + color.b;
        }
    return sum / 3 / bitmap.Width() / bitmap.Height();
}

const TGraphFilter Soft = { { { { 1, 2, 1 }, { 2, 4, 2 }, { 1, 2, 1 } } }, 16 };

constexpr struct
{
    const char* Name;
    void (*Run)(P);
} Neutral[] = {
    { "Sharpen", [](P p) { p.Sharpen(2, 3); } },
    { "UnsharpMask", [](P p) { p.UnsharpMask(2, 0.3, 0); } },
    { "AutoSharp", [](P p) { p.AutoSharp(20, 0.5); } },
    { "Blur", [](P p) { p.Blur(1); } },
    { "MotionBlur", [](P p) { p.MotionBlur(30, 4, 2); } },
    { "ApplyFilter", [](P p) { p.ApplyFilter(Soft); } },
    { "MedianFilter", [](P p) { p.MedianFilter(3, 3); } },
    { "SymmetricNearestNeighbour", [](P p) { p.SymmetricNearestNeighbour(2); } },
    { "Pixelize", [](P p) { p.Pixelize(2, false); } },
    { "Resample", [](P p) { p.Resample(160, 120, rfLanczos3); } },
    { "ResampleThereAndBack",
        [](P p) {
            p.Resample(211, 157, rfBilinear);
            p.Resample(160, 120, rfBilinear);
        } },
    { "ResampleFastThereAndBack",
        [](P p) {
            p.Resample(211, 157, rfFastLinear);
            p.Resample(160, 120, rfFastLinear);
        } },
    { "Rotate", [](P p) { p.Rotate(360); } },
    { "RotateBicubic", [](P p) { p.Rotate(0, ierBicubic); } },
    { "RotateThereAndBack",
        [](P p) {
            constexpr TColor Gray = IEMakeColor(128, 128, 128);
            p.Rotate(7, ierBilinear, Gray);
            p.Rotate(-7, ierBilinear, Gray);
            p.ImageResize(160, 120, iehCenter, ievCenter);
        } },
    { "HSLvar", [](P p) { p.HSLvar(0, 0, 0); } },
    { "HSVvar", [](P p) { p.HSVvar(0, 0, 0); } },
    { "HSVvarAndBack",
        [](P p) {
            p.HSVvar(40, 0, 0);
            p.HSVvar(-40, 0, 0);
        } },
    { "Contrast", [](P p) { p.Contrast(0); } },
    { "Contrast3", [](P p) { p.Contrast3(0, 0); } },
    { "AdjustBrightnessContrastSaturation", [](P p) { p.AdjustBrightnessContrastSaturation(0, 0, 0); } },
    { "AdjustSaturation", [](P p) { p.AdjustSaturation(0); } },
    { "AdjustLevels", [](P p) { p.AdjustLevels(0, 128, 255); } },
    { "WhiteBalance", [](P p) { p.WhiteBalance_Coef(1, 1, 1); } },
    { "GrayWorld", [](P p) { p.WhiteBalance_GrayWorld(); } },
    { "AutoWhite", [](P p) { p.WhiteBalance_AutoWhite(); } },
    { "Wave", [](P p) { p.Wave(1, 30, 0, false); } },
    { "Swirl", [](P p) { p.Swirl(0.1); } },
    { "Warp", [](P p) { p.Warp(QPoint(80, 60), 5, 3, 30); } },
    { "Lens", [](P p) { p.Lens(80, 60, 100, 80, 1); } },
    { "RadialStretch",
        [](P p) {
            p.RadialStretch({ 0, 0, 0, 1 }, { 0, 0, 0, 1 }, { 0, 0, 0, 1 });
        } },
    { "Merge", [](P p) { p.Merge(TIEBitmap(p.IEBitmap()), 37); } },
    { "By48RGB",
        [](P p) {
            for (const TIEPixelFormat format : { ie48RGB, ie24RGB })
                EXPECT_TRUE(p.IEBitmap().SetPixelFormat(format));
        } },
    { "By32RGB",
        [](P p) {
            for (const TIEPixelFormat format : { ie32RGB, ie24RGB })
                EXPECT_TRUE(p.IEBitmap().SetPixelFormat(format));
        } },
    { "ByCIELab",
        [](P p) {
            for (const TIEPixelFormat format : { ieCIELab, ie24RGB })
                EXPECT_TRUE(p.IEBitmap().SetPixelFormat(format));
        } },
};

} // namespace

TEST(Neutral, OperationsKeepThePicturesBrightness)
{
    for (const auto& operation : Neutral)
        for (const int alpha : { 255, 100 })
            for (const bool soft : { false, true }) {
                TIEView view;
                view.CurrentBitmap().AssignEx(Grain(ie24RGB, alpha));
                if (soft) {
                    TIEMask half;
                    ASSERT_TRUE(half.AllocateBits(160, 120, 8));
                    half.DrawRectangle({ 0, 0, 160, 120 }, 100);
                    view.SetSelectionMask(std::move(half));
                }
                const double before = Mean(view.CurrentBitmap());
                for (int i = 0; i < 10; ++i)
                    operation.Run(view.Proc());
                EXPECT_NEAR(Mean(view.CurrentBitmap()), before, 0.3)
                    << operation.Name << " with alpha " << alpha << (soft ? " half selected" : "");
                EXPECT_EQ(AlphaAt(view.CurrentBitmap(), 80, 60), alpha) << operation.Name;
            }
}
