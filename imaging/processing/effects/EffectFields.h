// The fields of a description as data: its copies, its stream and its texts all follow this one table.
#pragma once

#include "imaging/processing/effects/ImageEffect.h"

#include <variant>

struct TIEColorPlace // a TColor is an int, but has another text
{
    TColor* Color;
    TColor& operator*() const { return *Color; }
};

struct TIEEffectField
{
    static constexpr int Always = 0, NeverStored = std::numeric_limits<int>::max();

    const char* Key; // empty: it has none
    std::variant<int*, uint8_t*, bool*, double*, TRGB*, TIEColorPlace, QByteArray*, TPreviewEffect*, TResampleFilter*,
        TIEShadowPosition*, TIECropAlgorithm*, TIEAntialiasMode*, TIEShape*, TIECurveChannel*>
        Place;
    TPreviewEffect Group; // peAll: copied only with everything
    int Since = Always; // the version of the stream that brought it
    double Fallback = 0; // for a text that can't be read
};

// clang-format off
constexpr unsigned IELastOrdinal(TPreviewEffect) { return peOtherEffects; }
constexpr unsigned IELastOrdinal(TResampleFilter) { return rfWICCubicHQ; }
constexpr unsigned IELastOrdinal(TIEShadowPosition) { return iespInner; }
constexpr unsigned IELastOrdinal(TIECropAlgorithm) { return iecaAngledPhoto; }
constexpr unsigned IELastOrdinal(TIEAntialiasMode) { return ierBicubic; }
constexpr unsigned IELastOrdinal(TIEShape) { return IEShapeCount - 1; }
constexpr unsigned IELastOrdinal(TIECurveChannel) { return ieccBlue; }
// clang-format on
