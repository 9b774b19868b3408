// The kinds of effect. A new one is a file here with all that it is, and its name in this list.
#pragma once

#include "imaging/processing/effects/kinds/AutoEnhance.h"
#include "imaging/processing/effects/kinds/BumpMap.h"
#include "imaging/processing/effects/kinds/ColorCurve.h"
#include "imaging/processing/effects/kinds/Contrast.h"
#include "imaging/processing/effects/kinds/Crop.h"
#include "imaging/processing/effects/kinds/Equalize.h"
#include "imaging/processing/effects/kinds/Frequencies.h"
#include "imaging/processing/effects/kinds/Gamma.h"
#include "imaging/processing/effects/kinds/Hsl.h"
#include "imaging/processing/effects/kinds/Hsv.h"
#include "imaging/processing/effects/kinds/Lens.h"
#include "imaging/processing/effects/kinds/Levels.h"
#include "imaging/processing/effects/kinds/Morph.h"
#include "imaging/processing/effects/kinds/OtherColor.h"
#include "imaging/processing/effects/kinds/OtherEffects.h"
#include "imaging/processing/effects/kinds/Pixelize.h"
#include "imaging/processing/effects/kinds/Resize.h"
#include "imaging/processing/effects/kinds/Rgb.h"
#include "imaging/processing/effects/kinds/Rotate.h"
#include "imaging/processing/effects/kinds/Sharpen.h"
#include "imaging/processing/effects/kinds/Smoothing.h"
#include "imaging/processing/effects/kinds/SoftShadow.h"
#include "imaging/processing/effects/kinds/Transparency.h"
#include "imaging/processing/effects/kinds/UserFilter.h"

template <typename... Parameters> struct TIEKindList : Parameters...
{
    static_assert(sizeof...(Parameters) < 32, "TPreviewEffects has no more bits");
    static constexpr std::array<const TIEEffectKind*, sizeof...(Parameters)> Kinds = { &Parameters::Kind... };
};

// In the order of their pages: tone and colour first. Their numbers stand in files, and run on without a gap.
using TIEEffectParameters = TIEKindList<TContrastEffect, TLevelsEffect, TColorCurveEffect, TGammaEffect,
    TEqualizeEffect, THslEffect, THsvEffect, TRgbEffect, TAutoEnhanceEffect, TOtherColorEffect, TSharpenEffect,
    TSmoothingEffect, TFrequenciesEffect, TRotateEffect, TCropEffect, TResizeEffect, TSoftShadowEffect,
    TTransparencyEffect, TUserFilterEffect, TMorphEffect, TLensEffect, TBumpMapEffect, TPixelizeEffect, TOtherEffects>;
