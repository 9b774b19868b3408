#include "tests/imaging/processing/engine/EveryOperation.h"

#include "imaging/processing/alpha/Shadow.h"
#include "imaging/processing/geometry/Flip.h"
#include "imaging/processing/geometry/Rotate.h"

namespace {

using enum TReach;

const TEveryOperation Operations = {
    { "Flip", WholeImage, [](auto& proc) { proc.Flip(fdHorizontal); } },
    { "Rotate", WholeImage, [](auto& proc) { proc.Rotate(10); } },
    { "RotateBicubic", WholeImage, [](auto& proc) { proc.Rotate(-100, ierBicubic, clNone); } },
    { "Resample", WholeImage, [](auto& proc) { proc.Resample(8, -1, rfLanczos3); } },
    { "ResampleBy", WholeImage, [](auto& proc) { proc.Resample(1.7, rfBilinear); } },
    { "ImageResize", WholeImage, [](auto& proc) { proc.ImageResize(20, 4, iehCenter, ievBottom, 0); } },
    { "ImageResizeByMargins", WholeImage, [](auto& proc) { proc.ImageResize(-2, 3, 1, -1); } },
    { "AddSoftShadow", WholeImage, [](auto& proc) { proc.AddSoftShadow(1.5, 2, iespTopRight); } },
    { "AddInnerShadow", WholeImage, [](auto& proc) { proc.AddInnerShadow(1.5, 2, -1); } },
    { "RoundImage", Selection, [](auto& proc) { proc.RoundImage(5, 12); } },
};

} // namespace
