// The parameters of a description as data: its copies, its stream and its texts all follow these.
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
    static constexpr int LastCommonVersion = 13600; // programs that are older than an effect read all others
    static constexpr bool OfDialog = true;

    const char* Key; // empty: it has none
    std::variant<int*, uint8_t*, bool*, double*, TRGB*, TIEColorPlace, QByteArray*, TPreviewEffect*, TResampleFilter*,
        TIEShadowPosition*, TIECropAlgorithm*, TIEAntialiasMode*, TIEShape*, TIECurveChannel*>
        Place;
    int Since = Always; // the version of the stream that brought it; that of a new kind follows from its number
    double Fallback = 0; // for a text that can't be read
    bool OnlyWithAll = false; // copied only with everything
    TPreviewEffect Effect = peAll; // follows from where it is listed
};

using TIEEffectFields = std::vector<TIEEffectField>;

unsigned IELastOrdinal(TPreviewEffect);
// clang-format off
constexpr unsigned IELastOrdinal(TResampleFilter) { return rfWICCubicHQ; }
constexpr unsigned IELastOrdinal(TIEShadowPosition) { return iespInner; }
constexpr unsigned IELastOrdinal(TIECropAlgorithm) { return iecaAngledPhoto; }
constexpr unsigned IELastOrdinal(TIEAntialiasMode) { return ierBicubic; }
constexpr unsigned IELastOrdinal(TIEShape) { return IEShapeCount - 1; }
constexpr unsigned IELastOrdinal(TIECurveChannel) { return ieccBlue; }
// clang-format on
