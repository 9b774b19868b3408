#pragma once

#include "imaging/processing/effects/PreviewEffect.h"
#include "imaging/processing/filters/GraphFilter.h"

constexpr TPreviewEffect peUserFilt { 5 };

struct TUserFilterEffect
{
    static const TIEEffectKind Kind;

    TGraphFilter UserFilter_Values = { { { { 0, 0, 0 }, { 0, 1, 0 }, { 0, 0, 0 } } }, 0 };
};
