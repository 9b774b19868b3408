#include "imaging/processing/effects/EffectFields.h"

#include "imaging/processing/effects/EffectKind.h"

namespace {

// As the kinds follow each other in the stream. Later ones stand behind them.
constexpr TPreviewEffect StreamOrder[] = { peAll, peResize, peSoftShadow, peContrast, peHSV, peHSL, peRGB, peUserFilt,
    peEqualize, peBumpMap, peLens, peOtherEffects, peMorph, peRotate, peGamma, peSharpen, peSmoothing, peFFT,
    peAutoEnhance, peCrop, peColorCurve, peLevels, pePixelize, peTransparency, peOtherColor };

} // namespace

// In the order of the stream.
TIEEffectFields TIEImageEffect::Fields()
{
    TIEEffectFields fields;
    for (size_t i = 0; i <= IELastOrdinal(Operation); ++i) {
        const auto effect = i < std::size(StreamOrder) ? StreamOrder[i] : TPreviewEffect(i);
        const int later = std::max(int(i) - int(std::size(StreamOrder)) + 1, 0);
        for (TIEEffectField field : IEKindOf(effect).Fields(*this)) {
            field.Effect = effect;
            if (later > 0)
                field.Since = std::max(field.Since, TIEEffectField::LastCommonVersion + 100 * later);
            fields.push_back(field);
        }
    }
    // The place of the dialog came later than its size, and stands between the parameters of peResize.
    std::rotate(fields.begin() + 4, fields.begin() + 6, fields.begin() + 10);
    return fields;
}

TIEEffectFields TIEImageEffect::Fields() const
{
    return const_cast<TIEImageEffect*>(this)->Fields();
}
