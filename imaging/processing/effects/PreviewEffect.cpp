#include "imaging/processing/effects/PreviewEffect.h"

#include "imaging/bitmap/Exception.h"

namespace {

constexpr struct
{
    const char *Code, *Name;
} Kinds[] = { { "ALL", "All" }, { "CON", "Contrast/Brightness" }, { "HSV", "Adjust HSV" }, { "HSL", "Adjust HSL" },
    { "RGB", "Adjust RGB" }, { "FLT", "Convolution Filter" }, { "EQU", "Adjust Histogram" }, { "MAP", "Bump Map" },
    { "LEN", "Lens" }, { "MOR", "Morphing Filter" }, { "ROT", "Rotate" }, { "FFT", "FFT" },
    { "GAM", "Gamma Correction" }, { "SHP", "Sharpen" }, { "SIZ", "Resize" }, { "SHD", "Add Soft Shadow" },
    { "ENH", "Auto-Enhance" }, { "CRP", "Crop" }, { "CRV", "Color Curve" }, { "LEV", "Levels" }, { "SMO", "Smoothing" },
    { "PIX", "Pixelize" }, { "TRN", "Transparency" }, { "COL", "Color Effects" }, { "EFF", "Image Effects" } };
static_assert(std::size(Kinds) == peOtherEffects + 1);

} // namespace

QString IEPreviewEffectToStr(TPreviewEffect effect, bool shortCode)
{
    if (effect >= std::size(Kinds))
        throw EIEException("Unexpected Error (#11025)");
    return shortCode ? Kinds[effect].Code : Kinds[effect].Name;
}

bool IEStrToPreviewEffect(const QString& text, TPreviewEffect& effect)
{
    bool isNumber = false;
    const uint number = text.toUInt(&isNumber);
    for (uint i = 0; i < std::size(Kinds); ++i) {
        if (isNumber ? number == i : text.compare(Kinds[i].Code, Qt::CaseInsensitive) == 0) {
            effect = TPreviewEffect(i);
            return true;
        }
    }
    effect = peColorCurve;
    return false;
}
