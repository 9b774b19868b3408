// Size, cropping, distortions, shadows, curves, and the operations for scanned pages.
#include "benchmarks/support/Operations.h"
#include "imaging/drawing/Shapes.h"
#include "imaging/processing/compose/Projection.h"
#include "imaging/processing/distort/Lens.h"
#include "imaging/processing/filters/Deinterlace.h"
#include "imaging/processing/geometry/Crop.h"
#include "imaging/processing/tone/ColorCurve.h"

namespace {

void ApplyCurves(TZidarUdProc& proc)
{
    TIEColorCurves curves;
    curves.ReadCurveFromStr("0,0,128,170,255,255|0,20,255,240");
    curves.ApplyCurve(proc.IEBitmap());
}

const TTimedOperations Operations = {
    { "Crop", 1.5, [](auto& proc) { proc.Crop(100, 100, 5899, 3899); } },
    { "ImageResize", 1.5, [](auto& proc) { proc.ImageResize(50, 50, 50, 50); } },
    { "Curves", 3, ApplyCurves },
    { "Rotate/Fast", 40, [](auto& proc) { proc.Rotate(10, ierFast); } },
    { "Rotate/Bilinear", 40, [](auto& proc) { proc.Rotate(10, ierBilinear); } },
    { "Rotate/Bicubic", 40, [](auto& proc) { proc.Rotate(10, ierBicubic); } },
    { "Crop/Perspective", 40,
        [](auto& proc) {
            proc.Crop({ { 300, 200 }, { 5800, 50 }, { 5950, 3900 }, { 40, 3700 } });
        } },
    { "PerspectiveDraw", 40,
        [](auto& proc) {
            proc.PerspectiveDraw(proc.IEBitmap(), { 300, 200, 5800, 50, 5950, 3900, 40, 3700 });
        } },
    { "Lens", 40, [](auto& proc) { proc.Lens(3000, 2000, 6000, 4000, 3); } },
    { "Wave", 40, [](auto& proc) { proc.Wave(10, 40, 0, false); } },
    { "BumpMapping", 40,
        [](auto& proc) {
            proc.BumpMapping(3000, 2000, 3000, 2000, 30, { 255, 255, 255 });
        } },
    { "RadialStretch", 40,
        [](auto& proc) {
            proc.RadialStretch({ 0, 0.02 }, { 0, 0.03 }, { 0, 0.04 });
        } },
    { "AddSoftShadow", 15, [](auto& proc) { proc.AddSoftShadow(3, 3, 3); } },
    { "AddInnerShadow", 0, [](auto& proc) { proc.AddInnerShadow(3, 3, 3); } },
    { "Resample", 0, [](auto& proc) { proc.Resample(0.5, rfLanczos3); } },
    { "Crop/Shape", 0, [](auto& proc) { proc.Crop(0, 0, 5999, 3999, iesHeart); } },
    { "AutoCrop", 0, [](auto& proc) { proc.AutoCrop(255, clNone, true, true, 0.5); } },
    { "Opening", 0, [](auto& proc) { proc.Opening(3); } },
    { "RemoveIsolatedPixels/Bits", 0, [](auto& proc) { proc.RemoveIsolatedPixels(0, 4); }, ie1g },
    { "RemoveIsolatedPixels/Colors", 0, [](auto& proc) { proc.RemoveIsolatedPixels(2, 1); } },
    { "RemoveNoise", 0, [](auto& proc) { proc.RemoveNoise(); }, ie1g },
    { "Deinterlace", 0, [](auto& proc) { proc.Deinterlace(iedIntelliMerge); } },
    { "FloydSteinberg", 0, [](auto& proc) { proc.ConvertToBW_FloydSteinberg(); } },
    { "Sobel", 0, [](auto& proc) { proc.EdgeDetect_Sobel(); } },
    { "ShenCastan", 0, [](auto& proc) { proc.EdgeDetect_ShenCastan(); } },
    { "SkewDetection", 0, [](auto& proc) { proc.SkewDetection(1000, 30, 0.1, true); } },
    { "SkewDetectionFine", 0, [](auto& proc) { proc.SkewDetectionFine(0, 0.1, 10, false); } },
};

} // namespace
