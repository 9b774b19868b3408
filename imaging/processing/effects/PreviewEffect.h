// The kinds of effect that can be described, chained and previewed, by the numbers that files keep.
#pragma once

#include <QString>

#include <cstdint>

struct TIEEffectKind;

enum TPreviewEffect : uint8_t { peAll }; // the others stand in kinds/, each with all that it is

class TPreviewEffects
{
public:
    constexpr TPreviewEffects() = default;
    template <typename... Effects>
    constexpr TPreviewEffects(TPreviewEffect first, Effects... others)
        : fBits((1u << first) | (0u | ... | (1u << others)))
    { }

    constexpr void Add(TPreviewEffect effect) { fBits |= 1u << effect; }
    constexpr bool IsEmpty() const { return fBits == 0; }
    constexpr bool Contains(TPreviewEffect effect) const { return fBits & (1u << effect); }
    constexpr bool Covers(TPreviewEffect effect) const { return Contains(effect) || Contains(peAll); }
    TPreviewEffects Without(TPreviewEffects others) const; // with the single kinds in place of peAll

private:
    uint32_t fBits = 0;
};

// The name that users read, or the code of three letters. Raises EIEException for what is no kind.
QString IEPreviewEffectToStr(TPreviewEffect effect, bool shortCode = false);
// From a code or an ordinal; otherwise false, and peColorCurve.
bool IEStrToPreviewEffect(const QString& text, TPreviewEffect& effect);
