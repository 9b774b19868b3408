// Effects made of a few stretched rectangles: stretches, slides, reveals, unrolls and pushes.
#pragma once

#include "imaging/processing/transitions/EffectFrame.h"

// What happens along one direction. Near is the left or the top, far the right or the bottom.
enum class TMotion : uint8_t {
    Still,
    // The whole picture is squeezed into a growing strip.
    GrowNear,
    GrowFar,
    GrowMiddle,
    GrowSides,
    SlideNear,
    SlideFar,
    // It is uncovered in its place.
    RevealNear,
    RevealFar,
    RevealMiddle,
    RevealSides,
    // A growing part of it is magnified over everything.
    ContractNear,
    ContractFar,
    ContractMiddle,
    // It is uncovered, and the next strip of it is stretched over the rest.
    BuildNear,
    BuildFar,
    // The start frame gives way: it is pushed out, squeezed, or slides off the picture that lies under it.
    PushNear,
    PushFar,
    SqueezeNear,
    SqueezeFar,
    UncoverNear,
    UncoverFar
};

void MoveEffect(const TEffectFrame& frame, TMotion horizontal, TMotion vertical);
void UnrollEffect(const TEffectFrame& frame, TDirection direction, TEdge edge);
void SlideQuartersEffect(const TEffectFrame& frame);
