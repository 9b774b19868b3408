// Draws a rectangle of a picture into one of the display: the nearest pixel, without smoothing.
#pragma once

#include "imaging/processing/transitions/EffectFrame.h"

// Which columns or rows of the source go to which of the display.
struct TStretchSpan
{
    int Source, SourceLength;
    int Dest, DestLength;
    bool Mirrored = false;
};

// What lies outside of either image isn't drawn.
void StretchToDisplay(
    const TEffectFrame& frame, const QImage& source, const TStretchSpan& columns, const TStretchSpan& rows);
