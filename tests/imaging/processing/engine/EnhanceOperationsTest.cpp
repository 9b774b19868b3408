#include "tests/imaging/processing/engine/EveryOperation.h"

#include "imaging/processing/analysis/CompareHistograms.h"
#include "imaging/processing/artistic/PencilSketch.h"
#include "imaging/processing/colour/CubeLut.h"
#include "imaging/processing/colour/LocalThreshold.h"
#include "imaging/processing/fourier/FtImage.h"
#include "imaging/processing/pixels/Scramble.h"
#include "imaging/view/View.h"
#include "tests/support/Colors.h"
#include "tests/support/Pictures.h"

namespace {

using enum TReach;

const TRGB TwoTones[] = { { 90, 0, 0 }, { 0, 200, 255 } };
const TIE3DLutArray Faded = { 2,
    { {}, { 0.8, 0, 0 }, { 0, 0.8, 0 }, { 1, 1, 0 }, { 0, 0, 1 }, {}, {}, { 0.9, 0.9, 0.9 } } };

const TEveryOperation EnhanceOperations = {
    { "WhiteBalance_Coef", Selection, [](auto& proc) { proc.WhiteBalance_Coef(1.2, 1, 0.7); } },
    { "WhiteBalance_GrayWorld", Selection, [](auto& proc) { proc.WhiteBalance_GrayWorld(); } },
    { "WhiteBalance_WhiteAt", Selection, [](auto& proc) { proc.WhiteBalance_WhiteAt(3, 0); }, Directed },
    { "WhiteBalance_AutoWhite", Selection, [](auto& proc) { proc.WhiteBalance_AutoWhite(); } },
    { "AdjustGainOffset", Selection, [](auto& proc) { proc.AdjustGainOffset(); } },
    { "AutoEnhance1", Selection, [](auto& proc) { proc.AutoEnhance1(4); } },
    { "AutoEnhance2", Selection, [](auto& proc) { proc.AutoEnhance2(); } },
    { "AutoEnhance2InColor", Selection, [](auto& proc) { proc.AutoEnhance2(3, 0, 1.2, 1, false); } },
    { "AutoEnhance3", Selection, [](auto& proc) { proc.AutoEnhance3(); } },
    { "Sharpen", Selection, [](auto& proc) { proc.Sharpen(); } },
    { "AutoSharp", Selection, [](auto& proc) { proc.AutoSharp(68, 0.5); }, Directed }, // by the edges of ShenCastan
    { "UnsharpMask", Selection, [](auto& proc) { proc.UnsharpMask(2); } },
    { "RemoveRedEyes", Selection, [](auto& proc) { proc.RemoveRedEyes(); } },

    { "Contrast2", Selection, [](auto& proc) { proc.Contrast2(-2); } },
    { "Contrast3", Selection, [](auto& proc) { proc.Contrast3(40, 28); } },
    { "Intensity", Selection, [](auto& proc) { proc.Intensity(-5, 300, 50, true); } },
    { "AdjustBrightnessContrastSaturation", Selection,
        [](auto& proc) { proc.AdjustBrightnessContrastSaturation(10, 100, -150); } },
    { "AdjustLumSatHistogram", Selection, [](auto& proc) { proc.AdjustLumSatHistogram(0.5, 900); } },
    { "AdjustSaturation", Selection, [](auto& proc) { proc.AdjustSaturation(2147483647); } },
    { "AdjustTint", Selection, [](auto& proc) { proc.AdjustTint(40, QPoint(0, 1)); }, Directed },
    { "AdjustTemperature", Selection, [](auto& proc) { proc.AdjustTemperature(3000); } },
    { "Colorize", Selection, [](auto& proc) { proc.Colorize(40, 50, 1.1); } },
    { "MapGrayToColor", Selection, [](auto& proc) { proc.MapGrayToColor(TwoTones); } },
    { "ApplyCubeLUT", Selection, [](auto& proc) { proc.ApplyCubeLUT(Faded); } },
    { "ShiftChannel", Selection, [](auto& proc) { proc.ShiftChannel(-2, 3, iecGreen, -1); }, Directed },
    { "DisposeChannels", Selection, [](auto& proc) { proc.DisposeChannels("r0b"); } },
    { "ConvertToBWLocalThreshold", WholeImage,
        [](auto& proc) { proc.ConvertToBWLocalThreshold(6, ietMedian, 4, true); } },

    { "MotionBlur", Selection, [](auto& proc) { proc.MotionBlur(200, 8, 7); }, Directed },
    { "Random", Selection, [](auto& proc) { proc.Random(0.5, 0.2); }, ByChance },
    { "SymmetricNearestNeighbour", Selection, [](auto& proc) { proc.SymmetricNearestNeighbour(2); } },
    { "Cartoonify", WholeImage, [](auto& proc) { proc.Cartoonify(2, 20, 4, 4, 30); } },
    { "CartoonifyLines", WholeImage, [](auto& proc) { proc.Cartoonify(0xFF, true, 1, 0, 4, 4, 30); } },
    { "PencilSketch", Selection, [](auto& proc) { proc.PencilSketch({ .LineDensity = 0.02 }); }, Directed },
    { "Pixelize", Selection, [](auto& proc) { proc.Pixelize(3.5, false); }, Directed }, // from the top left
    { "Swirl", SelectionBox, [](auto& proc) { proc.Swirl(0.7); }, Directed },
    { "SwirlAt", WholeImage, [](auto& proc) { proc.Swirl(5, -1, 100, 1); }, Directed },
    { "Warp", Selection, [](auto& proc) { proc.Warp(QPoint(9, 6), 4, 3, 5); }, Directed },

    { "CastColor", Selection, [](auto& proc) { proc.CastColor(1, 1, 0xFF00, 90, 3, true, 100); }, Directed | Uncovers },
    { "CastAlpha", Selection, [](auto& proc) { proc.CastAlpha(0, 0, 30, 200); }, Directed | Uncovers },
    { "CastAlphaRange", Selection, [](auto& proc) { proc.CastAlphaRange(0, 127, 0, 255); } },
    { "FeatherAlphaEdges", WholeImage, [](auto& proc) { proc.FeatherAlphaEdges(3); } },
    { "Reflection", WholeImage, [](auto& proc) { proc.Reflection(); }, Directed },

    { "FTCreateImage", Nothing, [](auto& proc) { EXPECT_TRUE(proc.FTCreateImage(ieitGrayscale, 4, -1)); } },
    { "FTConvertFrom", WholeImage, [](auto& proc) { proc.FTConvertFrom(*proc.FTCreateImage(ieitRGB, 6, 3)); },
        WithoutUndo | MakesPictures | Directed },
    { "FTDisplayFrom", WholeImage, [](auto& proc) { proc.FTDisplayFrom(*proc.FTCreateImage(ieitRGB)); },
        WithoutUndo | MakesPictures | Directed },
    { "FTClearZone", Selection, [](auto& proc) { proc.FTClearZone(-9, 70, 500, 90, false); } },
    { "SeparateObjects", Nothing, [](auto& proc) { EXPECT_TRUE(proc.SeparateObjects(2, true, 1)); } },
    { "CompareHistogramWith", Nothing,
        [](auto& proc) { EXPECT_EQ(proc.CompareHistogramWith(proc.IEBitmap(), iecmpRMSE, false), 1); } },
    { "Encrypt", WholeImage, [](auto& proc) { proc.Encrypt("key", ieeaTEA2); }, Directed | Uncovers },
    { "Decrypt", WholeImage, [](auto& proc) { proc.Decrypt("key", ieeaTEA); }, Directed | Uncovers },
};

} // namespace

TEST(Region, IsTheSelectedRectangleOfAnImageWithoutAView)
{
    TIEBitmap bitmap = NoisyPicture(12, 9, ie24RGB, true), part(5, 4), expected = bitmap;
    bitmap.CopyRectTo(part, 3, 2, 0, 0, 5, 4);
    TZidarUdProc(part).WhiteBalance_WhiteAt(1, 1);
    part.CopyRectTo(expected, 0, 0, 3, 2, 5, 4);

    TZidarUdProc proc(bitmap);
    proc.SetSelectedRect(3, 2, 8, 6);
    proc.SetSelected(true);
    proc.WhiteBalance_WhiteAt(1, 1);
    EXPECT_TRUE(SamePicture(bitmap, expected));
}

TEST(Region, ThatBecameOpaqueIsWrittenBack)
{
    TIEView view;
    EXPECT_TRUE(view.CurrentBitmap().Allocate(8, 8, ie24RGB, clWhite, 40));
    view.Select(2, 2, 5, 5);
    view.Proc().CastAlphaRange(0, 255, 255);
    EXPECT_EQ(AlphaAt(view.CurrentBitmap(), 3, 3), 255);
    EXPECT_EQ(AlphaAt(view.CurrentBitmap(), 0, 0), 40);
}

// Half selected, a backdrop becomes half transparent and keeps its colour.
TEST(Region, ThatIsSoftMixesNoHiddenColors)
{
    for (const TIEPixelFormat format : { ie24RGB, ie32RGB }) {
        TIEView view;
        EXPECT_TRUE(view.CurrentBitmap().Allocate(8, 8, format, Red));
        TIEMask half;
        EXPECT_TRUE(half.AllocateBits(8, 8, 8));
        half.DrawRectangle({ 0, 0, 8, 8 }, 128);
        view.SetSelectionMask(std::move(half));
        view.Proc().RemoveChromaKey(0, 0, 0.1);
        EXPECT_EQ(AlphaAt(view.CurrentBitmap(), 3, 3), 127);
        EXPECT_EQ(view.CurrentBitmap().GetPixels(3, 3), TColor2TRGB(Red));
        view.Proc().ClearSel(true, 0);
        EXPECT_EQ(AlphaAt(view.CurrentBitmap(), 3, 3), 63);
        EXPECT_EQ(view.CurrentBitmap().GetPixels(3, 3), TColor2TRGB(Red));
    }
}
