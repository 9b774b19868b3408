#include "imaging/processing/effects/kinds/Words.h"

const TIEEffectKind THsvEffect::Kind = {
    .Operation = peHSV,
    .Code = "HSV",
    .Name = "Adjust HSV",
    .Fields = [](E& e) -> TIEEffectFields {
        return { { "HSV_H", &e.HSV_H }, { "HSV_S", &e.HSV_S }, { "HSV_V", &e.HSV_V } };
    },
    .Apply = [](TZidarUdProc& proc, const E& e) { return proc.HSVvar(e.HSV_H, e.HSV_S, e.HSV_V), true; },
    .Page = []() -> TEffectControls {
        return { Tinted(Hues(180), Slider("Hue", &E::HSV_H, -180, 180, "°")),
            Tinted(Saturations, Slider("Saturation", &E::HSV_S, -100, 100)),
            Tinted(Grays, Slider("Value", &E::HSV_V, -100, 100)) };
    },
    .Offer = TIEEffectKind::Adjustments,
    .LogText = [](const E&) -> QString { return "HSV {HSV_H} {HSV_S} {HSV_V}"; },
    .Reach = [](const E&) -> std::optional<double> { return 0; },
};
