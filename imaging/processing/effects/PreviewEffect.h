// The kinds of effect that can be described, chained and previewed.
#pragma once

#include <QString>

#include <cstdint>

// The ordinals are stored in files.
// clang-format off
enum TPreviewEffect : uint8_t {
    peAll, peContrast, peHSV, peHSL, peRGB, peUserFilt, peEqualize, peBumpMap, peLens, peMorph, peRotate, peFFT,
    peGamma, peSharpen, peResize, peSoftShadow, peAutoEnhance, peCrop, peColorCurve, peLevels, peSmoothing, pePixelize,
    peTransparency, peOtherColor, peOtherEffects
};
// clang-format on

class TPreviewEffects
{
public:
    constexpr TPreviewEffects() = default;
    template <typename... Effects>
    constexpr TPreviewEffects(TPreviewEffect first, Effects... others)
        : fBits((1u << first) | (0u | ... | (1u << others)))
    { }

    constexpr bool IsEmpty() const { return fBits == 0; }
    constexpr bool Contains(TPreviewEffect effect) const { return fBits & (1u << effect); }
    constexpr bool Covers(TPreviewEffect effect) const { return Contains(effect) || Contains(peAll); }
    // With the single kinds in place of peAll.
    constexpr TPreviewEffects Without(TPreviewEffects others) const
    {
        TPreviewEffects rest;
        rest.fBits = (Contains(peAll) ? (2u << peOtherEffects) - 2 : fBits) & ~others.fBits;
        return rest;
    }

private:
    uint32_t fBits = 0;
};

// The name that users read, or the code of three letters. Raises EIEException for what is no kind.
QString IEPreviewEffectToStr(TPreviewEffect effect, bool shortCode = false);
// From a code or an ordinal; otherwise false, and peColorCurve.
bool IEStrToPreviewEffect(const QString& text, TPreviewEffect& effect);
