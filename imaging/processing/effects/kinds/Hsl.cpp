#include "imaging/processing/effects/kinds/Words.h"

const TIEEffectKind THslEffect::Kind = {
    .Operation = peHSL,
    .Code = "HSL",
    .Name = "Adjust HSL",
    .Fields = [](E& e) -> TIEEffectFields {
        return { { "HSL_H", &e.HSL_H }, { "HSL_S", &e.HSL_S }, { "HSL_L", &e.HSL_L } };
    },
    .Apply = [](TZidarUdProc& proc, const E& e) { return proc.HSLvar(e.HSL_H, e.HSL_S, e.HSL_L), true; },
    .Page = []() -> TEffectControls {
        return { Tinted(Hues(180), Slider("Hue", &E::HSL_H, -180, 180, "°")),
            Tinted(Saturations, Slider("Saturation", &E::HSL_S, -100, 100)),
            Tinted(Grays, Slider("Lightness", &E::HSL_L, -100, 100)) };
    },
    .Offer = TIEEffectKind::Adjustments,
    .LogText = [](const E&) -> QString { return "HSL {HSL_H} {HSL_S} {HSL_L}"; },
    .Reach = [](const E&) -> std::optional<double> { return 0; },
};
