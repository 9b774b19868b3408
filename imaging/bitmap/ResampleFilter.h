#pragma once

#include <cstdint>

// The ordinals are stored in settings and files.
enum TResampleFilter : uint8_t {
    rfNone,
    rfTriangle,
    rfHermite,
    rfBell,
    rfBSpline,
    rfLanczos3,
    rfMitchell,
    rfNearest,
    rfLinear,
    rfFastLinear,
    rfBilinear,
    rfBicubic,
    rfProjectBW,
    rfProjectWB,
    rfWICNearestNeighbor,
    rfWICLinear,
    rfWICCubic,
    rfWICFant,
    rfWICCubicHQ
};
