#include "imaging/processing/effects/kinds/Words.h"

const TIEEffectKind TSharpenEffect::Kind = {
    .Operation = peSharpen,
    .Code = "SHP",
    .Name = "Sharpen",
    .Fields = [](E& e) -> TIEEffectFields {
        return {
            { "Sharpen_Sharpen", &e.Sharpen_Sharpen },
            { "Sharpen_Size", &e.Sharpen_Size },
            { "Sharpen_AutoSharp", &e.Sharpen_AutoSharp, 11300 },
        };
    },
    .Apply =
        [](TZidarUdProc& proc, const E& e) {
            if (e.Sharpen_AutoSharp)
                proc.AutoSharp(e.Sharpen_Sharpen);
            else
                proc.Sharpen(e.Sharpen_Sharpen, e.Sharpen_Size);
            return true;
        },
    .Page = []() -> TEffectControls {
        return { Slider("Amount", &E::Sharpen_Sharpen, 0, 100),
            Check("Only along edges (Auto Sharpen)", &E::Sharpen_AutoSharp),
            When(Is(&E::Sharpen_AutoSharp, false), Slider("Size", &E::Sharpen_Size, 2, 30, " px")) };
    },
    .Offer = TIEEffectKind::Adjustments,
    .UserText = [](const E& e) { return When(e.Sharpen_AutoSharp, "Auto Sharpen"); },
    .LogText = [](const E& e) { return When(!e.Sharpen_AutoSharp, "Sharpen {Sharpen_Sharpen} {Sharpen_Size}"); },
    .Reach = [](const E& e) { return e.Sharpen_AutoSharp ? std::nullopt : std::optional<double>(e.Sharpen_Size); },
    .Reduce = [](E&, const TIEReduction&) { return false; },
    .Hint = [](const E&) { return HintToSeeDetails; },
};
