#include "tests/imaging/processing/engine/EveryOperation.h"

#include "imaging/drawing/Shapes.h"
#include "imaging/processing/alpha/Shadow.h"
#include "imaging/processing/analysis/Density.h"
#include "imaging/processing/compose/Projection.h"
#include "imaging/processing/distort/Lens.h"
#include "imaging/processing/filters/Deinterlace.h"
#include "imaging/processing/geometry/Crop.h"
#include "imaging/processing/geometry/Flip.h"
#include "tests/support/Pictures.h"

namespace {

using enum TReach;

const TIEBitmap& Card()
{
    static const TIEBitmap card = NoisyPicture(6, 5, ie32RGB, true);
    return card;
}

const TEveryOperation GeometryOperations = {
    { "Flip", WholeImage, [](auto& proc) { proc.Flip(fdHorizontal); } },
    { "Rotate", WholeImage, [](auto& proc) { proc.Rotate(10); }, Directed },
    { "RotateBicubic", WholeImage, [](auto& proc) { proc.Rotate(-100, ierBicubic, clNone); }, Directed },
    { "Resample", WholeImage, [](auto& proc) { proc.Resample(8, -1, rfLanczos3); } },
    { "ResampleBy", WholeImage, [](auto& proc) { proc.Resample(1.7, rfBilinear); } },
    { "ResampleBW", WholeImage, [](auto& proc) { proc.Resample(8, -1, rfProjectBW); }, Directed },
    { "ResampleWB", WholeImage, [](auto& proc) { proc.Resample(8, -1, rfProjectWB); }, Directed },
    { "ImageResize", WholeImage, [](auto& proc) { proc.ImageResize(20, 4, iehCenter, ievBottom, 0); }, Directed },
    { "ImageResizeByMargins", WholeImage, [](auto& proc) { proc.ImageResize(-2, 3, 1, -1); }, Directed },
    { "AddSoftShadow", WholeImage, [](auto& proc) { proc.AddSoftShadow(1.5, 2, iespTopRight); }, Directed },
    { "AddInnerShadow", WholeImage, [](auto& proc) { proc.AddInnerShadow(1.5, 2, -1); }, Directed },
    { "RoundImage", Selection, [](auto& proc) { proc.RoundImage(5, 12); } },
    { "RotateAndCrop", WholeImage, [](auto& proc) { proc.RotateAndCrop(12, ierBilinear, 1, iecaAngledPhoto); },
        Directed },
    { "Crop", WholeImage, [](auto& proc) { proc.Crop(-2, 1, 6, 12); }, Directed },
    { "CropTurned", WholeImage, [](auto& proc) { proc.Crop(QRect(2, 1, 9, 7), 20, ierFast); }, Directed },
    { "CropPerspective", WholeImage,
        [](auto& proc) {
            proc.Crop({ { -2, 1 }, { 11, 0 }, { 14, 9 }, { 1, 8 } });
        },
        Directed },
    { "CropShape", WholeImage, [](auto& proc) { proc.Crop(0, 0, 9, 9, iesHeart); }, Directed },
    { "CropShapeFilled", WholeImage, [](auto& proc) { proc.Crop(-3, -3, 9, 9, iesStar5, 0x2040FF, true, 30); },
        Directed },
    // Counts what a column holds from the first row with content down.
    { "AutoCrop", WholeImage, [](auto& proc) { proc.AutoCrop(100, clNone, true, false, 0.2); }, Directed },
    { "AutoCropInner", WholeImage, [](auto& proc) { proc.AutoCrop(60, clNone, true, true, 0.3); }, MayChangeNothing },
    { "AutoCrop2", WholeImage, [](auto& proc) { proc.AutoCrop2(12); } },
    { "CropTransparentBorder", WholeImage, [](auto& proc) { proc.CropTransparentBorder(); },
        WithoutUndo | MayChangeNothing },
    { "MakeTile", WholeImage, [](auto& proc) { proc.MakeTile(2, 3); } },
    { "JoinBitmaps", WholeImage, [](auto& proc) { proc.JoinBitmaps(nullptr, &Card(), false, clNone, true, 0.5); },
        WithoutUndo | Directed },
    { "BumpMapping", Selection,
        [](auto& proc) {
            proc.BumpMapping(4, 4, 9, 7, 30, { 200, 220, 255 });
        },
        Directed },
    { "Lens", Selection, [](auto& proc) { proc.Lens(6, 4, 14, 9, -3); }, Directed },
    { "Wave", Selection, [](auto& proc) { proc.Wave(3, 2, 40, false); }, Directed },
    { "WaveReflective", Selection, [](auto& proc) { proc.Wave(INT32_MAX, -5, 0, true); } },
    { "RadialStretch", Selection,
        [](auto& proc) {
            proc.RadialStretch({ 0.1, 0, 0, 1 }, {}, { 1e300, 0, 0, 2 });
        } },
    { "PerspectiveDraw", Selection,
        [](auto& proc) {
            proc.PerspectiveDraw(Card(), { -1, 0, 9, 1, 15, 9, 1, 7 });
        },
        Directed },
    { "ProjectDraw", Selection,
        [](auto& proc) {
            proc.ProjectDraw(Card(), { 5, 3, 8, 6, 1, 0, 30, 10, 40 }, 0, 200, true);
        },
        Directed },

    // Among equals the first wins. Bits are dithered before, and specks are taken away one after the other.
    { "Maximum", Selection, [](auto& proc) { proc.Maximum(1); }, Directed },
    { "Minimum", Selection, [](auto& proc) { proc.Minimum(INT32_MAX); } },
    { "Opening", Selection, [](auto& proc) { proc.Opening(2); }, Directed },
    { "Closing", Selection, [](auto& proc) { proc.Closing(1); }, Directed },
    { "RemoveIsolatedBits", Selection, [](auto& proc) { proc.RemoveIsolatedPixels(1, 3, false); }, Directed },
    { "RemoveIsolatedColors", Selection, [](auto& proc) { proc.RemoveIsolatedPixels(2, 3, true); }, Directed },
    { "RemoveNoise", Selection, [](auto& proc) { proc.RemoveNoise(4); }, Directed },
    { "PaintMark", Selection,
        [](auto& proc) {
            proc.PaintMark(1, { 1, 2, 3 });
        },
        Directed },
    { "Deinterlace", WholeImage, [](auto& proc) { proc.Deinterlace(iedIntelliMerge); }, Directed },
    { "ConvertToBW_FloydSteinberg", WholeImage, [](auto& proc) { proc.ConvertToBW_FloydSteinberg(true); }, Directed },
    { "EdgeDetect_Sobel", WholeImage, [](auto& proc) { proc.EdgeDetect_Sobel(); } },
    // Edges are followed from their first pixel on.
    { "EdgeDetect_ShenCastan", WholeImage, [](auto& proc) { proc.EdgeDetect_ShenCastan(0.5, 0.8, 99, 2); }, Directed },
    { "CalcDensityHistogram", Nothing, [](auto& proc) { proc.CalcDensityHistogram(100, 100); } },
    { "CalcOrientation", Nothing, [](auto& proc) { proc.CalcOrientation(); } },
    { "SkewDetection", Nothing, [](auto& proc) { proc.SkewDetection(8, 20, 1, false); } },
    { "SkewDetectionFine", Nothing, [](auto& proc) { proc.SkewDetectionFine(0, 2, 6, true); } },
};

} // namespace
