#include "imaging/processing/effects/kinds/Words.h"

namespace {

void Enhance(TZidarUdProc& proc, const E& e)
{
    const int quality = std::max(e.AutoEnhance1_Quality, 1);
    switch (e.AutoEnhance_Method) {
    case ieemToneMapping:
        return proc.AutoEnhance3(e.AutoEnhance3_Gamma, e.AutoEnhance3_Saturation);
    case ieemStretchColors:
        return proc.AdjustGainOffset();
    case ieemEnhanceContrast:
        return proc.WallisFilter();
    case ieemWhiteBalance:
        return proc.WhiteBalance_AutoWhite();
    default:
        return proc.AutoEnhance1(IETrunc((quality + 3.0) * (quality + 3.0)), e.AutoEnhance1_Slope, e.AutoEnhance1_Range,
            std::max(quality / 2, 1));
    }
}

QStringList EnhanceMethods()
{
    return { "General", "Tone Mapping", "Stretch Colors", "Enhance Contrast", "White Balance" };
}

} // namespace

const TIEEffectKind TAutoEnhanceEffect::Kind = {
    .Operation = peAutoEnhance,
    .Code = "ENH",
    .Name = "Auto-Enhance",
    .Fields = [](E& e) -> TIEEffectFields {
        return {
            { "AutoEnhance_Method", &e.AutoEnhance_Method, 11300 },
            { "AutoEnhance1_Slope", &e.AutoEnhance1_Slope, 10004, 20 },
            { "AutoEnhance1_Range", &e.AutoEnhance1_Range, 10004, 25 },
            { "AutoEnhance1_Quality", &e.AutoEnhance1_Quality, 10006, 5 },
            { "AutoEnhance3_Gamma", &e.AutoEnhance3_Gamma, 10004 },
            { "AutoEnhance3_Saturation", &e.AutoEnhance3_Saturation, 10004 },
        };
    },
    .Apply = [](TZidarUdProc& proc, const E& e) { return Enhance(proc, e), true; },
    .Page = []() -> TEffectControls {
        const TEffectCondition general = Is(&E::AutoEnhance_Method, ieemGeneral),
                               toneMapping = Is(&E::AutoEnhance_Method, ieemToneMapping);
        return { Choice("Method", &E::AutoEnhance_Method, EnhanceMethods()),
            When(general, Slider("Slope", &E::AutoEnhance1_Slope, 1, 89, "°")),
            When(general, Slider("Range", &E::AutoEnhance1_Range, 1, 100, " %")),
            When(general, Slider("Quality", &E::AutoEnhance1_Quality, 1, 10)),
            When(toneMapping, Slider("Gamma", &E::AutoEnhance3_Gamma, 0.05, 2, {}, 2)),
            When(toneMapping, Tinted(Saturations, Slider("Saturation", &E::AutoEnhance3_Saturation, 0, 200, " %"))) };
    },
    .Offer = TIEEffectKind::Adjustments,
    .Method = &E::AutoEnhance_Method,
    .UserText =
        [](const E& e) {
            return Joined({ "Auto-Enhance", EnhanceMethods().value(e.AutoEnhance_Method) }, " - ");
        },
    .LogText =
        [](const E& e) {
            return When(
                e.AutoEnhance_Method == ieemGeneral || e.AutoEnhance_Method == ieemToneMapping, "Auto-Enhancement");
        },
    .Reduce = [](E& e, const TIEReduction&) { return e.AutoEnhance_Method != ieemEnhanceContrast; },
};
