// Bold dark line work: where a picture is darker than its surroundings, blurred and made hard again.
#pragma once

#include "imaging/bitmap/Pixels.h"
#include "imaging/bitmap/Progress.h"

class TIEBitmap;

struct TIECartoonStyle
{
    int Radius = 2; // of the blur
    int RemoveNoiseSize = 20; // specks of up to so many pixels are left out
    int ThresholdWinSize = 4;
    int ThresholdOffset = 4;
    int ContrastLevel = 30;
};

// Both make the bitmap ie24RGB. The first draws black on white and keeps the alpha.
void IECartoonify(TIEBitmap& bitmap, const TIECartoonStyle& style, const TIEProgressEvent& onProgress = {});
// Over the picture, or without `overlay` on opaque white.
void IECartoonifyLines(TIEBitmap& bitmap, TColor lineColor, bool overlay, const TIECartoonStyle& style,
    const TIEProgressEvent& onProgress = {});
