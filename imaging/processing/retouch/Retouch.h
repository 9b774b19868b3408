// The modes of the retouch brush.
#pragma once

#include "imaging/processing/retouch/BrushStroke.h"

enum TIERetouchMode : uint8_t {
    iermSmudge,
    iermBlur,
    iermSharpen,
    iermAutoSharpen, // edges only, not the grain between them
    iermUnsharpen, // an unsharp mask
    iermSmooth, // keeps edges
    iermBrightness,
    iermSaturation,
    iermPixelize,
    iermMotionBlur,
    iermWave
};
constexpr int IERetouchModeCount = iermWave + 1;

struct TIERetouch
{
    TIERetouchMode Mode = iermSmudge;
    bool Reverse = false; // darker, or less saturated
    int Angle = 0; // of the motion blur
};

QString IERetouchModeToStr(TIERetouchMode mode);
[[nodiscard]] std::unique_ptr<TIEBrushStroke> IEMakeRetouchStroke(
    TIEBitmap& bitmap, const TIEMask& selection, TIEBrushTip tip, TIERetouch retouch);
