#include "imaging/processing/effects/kinds/Words.h"

const TIEEffectKind TRgbEffect::Kind = {
    .Operation = peRGB,
    .Code = "RGB",
    .Name = "Adjust RGB",
    .Fields = [](E& e) -> TIEEffectFields {
        return { { "RGB_R", &e.RGB_R }, { "RGB_G", &e.RGB_G }, { "RGB_B", &e.RGB_B } };
    },
    .Apply = [](TZidarUdProc& proc, const E& e) { return proc.IntensityRGBAll(e.RGB_R, e.RGB_G, e.RGB_B), true; },
    .Page = []() -> TEffectControls {
        return { Tinted({ 0x30C8D8, 0xA0A0A0, 0xE83C3C }, Slider("Red", &E::RGB_R, -255, 255)),
            Tinted({ 0xD040C8, 0xA0A0A0, 0x38C048 }, Slider("Green", &E::RGB_G, -255, 255)),
            Tinted({ 0xE8D038, 0xA0A0A0, 0x3C64E8 }, Slider("Blue", &E::RGB_B, -255, 255)) };
    },
    .Offer = TIEEffectKind::Adjustments,
    .LogText = [](const E&) -> QString { return "RGB {RGB_R} {RGB_G} {RGB_B}"; },
    .NeedsAllChannels = true,
    .Reach = [](const E&) -> std::optional<double> { return 0; },
};
