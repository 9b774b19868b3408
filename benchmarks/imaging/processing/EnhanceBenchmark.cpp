// Enhancement, adjustments, artistic effects and the Fourier transform.
#include "benchmarks/support/Operations.h"
#include "imaging/processing/artistic/PencilSketch.h"
#include "imaging/processing/colour/CubeLut.h"
#include "imaging/processing/colour/LocalThreshold.h"
#include "imaging/processing/pixels/Scramble.h"

namespace {

const TRGB TwoTones[] = { { 90, 0, 0 }, { 0, 200, 255 } };
const TIE3DLutArray Cube = { 33, std::vector<TRGBDouble>(33 * 33 * 33, { 0.2, 0.4, 0.6 }) };

// Where the image is measured first, a histogram's share is added.
const TTimedOperations Operations = {
    { "WhiteBalance_Coef", 3, [](auto& proc) { proc.WhiteBalance_Coef(1.2, 1, 0.7); } },
    { "WhiteBalance_GrayWorld", 5, [](auto& proc) { proc.WhiteBalance_GrayWorld(); } },
    { "WhiteBalance_AutoWhite", 12, [](auto& proc) { proc.WhiteBalance_AutoWhite(); } },
    { "AdjustGainOffset", 5, [](auto& proc) { proc.AdjustGainOffset(); } },
    { "AutoEnhance1", 0, [](auto& proc) { proc.AutoEnhance1(); } },
    { "AutoEnhance2", 0, [](auto& proc) { proc.AutoEnhance2(); } },
    { "AutoEnhance2/colour", 0, [](auto& proc) { proc.AutoEnhance2(3, 2, 1.8, 200, false); } },
    { "AutoEnhance3", 0, [](auto& proc) { proc.AutoEnhance3(); } },
    { "Sharpen", 20, [](auto& proc) { proc.Sharpen(); } },
    { "AutoSharp", 0, [](auto& proc) { proc.AutoSharp(); } },
    { "UnsharpMask", 20, [](auto& proc) { proc.UnsharpMask(3); } },
    { "RemoveRedEyes", 3, [](auto& proc) { proc.RemoveRedEyes(); } },

    { "Contrast2", 14, [](auto& proc) { proc.Contrast2(0.5); } },
    { "Contrast3", 3, [](auto& proc) { proc.Contrast3(40, 28); } },
    { "Intensity", 3, [](auto& proc) { proc.Intensity(0, 255, 50, true); } },
    { "AdjustBrightnessContrastSaturation", 3,
        [](auto& proc) { proc.AdjustBrightnessContrastSaturation(10, 20, 30); } },
    { "AdjustSaturation", 3, [](auto& proc) { proc.AdjustSaturation(30); } },
    { "AdjustTint", 3, [](auto& proc) { proc.AdjustTint(40); } },
    { "Colorize", 3, [](auto& proc) { proc.Colorize(40, 50, 1.1); } },
    { "MapGrayToColor", 3, [](auto& proc) { proc.MapGrayToColor(TwoTones); } },
    { "ApplyCubeLUT", 3, [](auto& proc) { proc.ApplyCubeLUT(Cube); } },
    { "DisposeChannels", 3, [](auto& proc) { proc.DisposeChannels("RGB"); } },
    { "ShiftChannel", 0, [](auto& proc) { proc.ShiftChannel(9, 9, iecRed, -1); } },
    { "LocalThreshold/mean", 0, [](auto& proc) { proc.ConvertToBWLocalThreshold(16, ietMean, 4); } },
    { "LocalThreshold/median", 0, [](auto& proc) { proc.ConvertToBWLocalThreshold(16, ietMedian, 4); } },

    { "MotionBlur", 0, [](auto& proc) { proc.MotionBlur(30, 8, 7); } },
    { "Random", 3, [](auto& proc) { proc.Random(0.5, 0.2); } },
    { "SymmetricNearestNeighbour", 0, [](auto& proc) { proc.SymmetricNearestNeighbour(3); } },
    { "Cartoonify", 0, [](auto& proc) { proc.Cartoonify(clBlack, false, 2, 20, 4, 4, 30); } },
    { "PencilSketch", 0, [](auto& proc) { proc.PencilSketch({}); } },
    { "Pixelize", 0, [](auto& proc) { proc.Pixelize(0.02, true); } },
    { "Swirl", 0, [](auto& proc) { proc.Swirl(1); } },
    { "CastColor", 0, [](auto& proc) { proc.CastColor(9, 9, clBlack, 200); } },
    { "SeparateObjects", 0, [](auto& proc) { proc.SeparateObjects(4, true, 10); } },
    { "Reflection", 0, [](auto& proc) { proc.Reflection(); } },
    { "FTClearZone", 0, [](auto& proc) { proc.FTClearZone(0, 0, 900, 900, false); } },
    { "Encrypt", 0, [](auto& proc) { proc.Encrypt("key", ieeaTEA2); } },
};

} // namespace
