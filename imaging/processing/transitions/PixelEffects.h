// Effects that work on single pixels.
#pragma once

#include "imaging/processing/transitions/EffectFrame.h"

void FadeEffect(const TEffectFrame& frame);
void ChannelMixEffect(const TEffectFrame& frame); // fades one channel after the other
void DissolveEffect(const TEffectFrame& frame);
void PixelateEffect(const TEffectFrame& frame);
// The picture swings in at the named corner, about the other corner of that side.
void PivotEffect(const TEffectFrame& frame, TEdge xEdge, TEdge yEdge);
