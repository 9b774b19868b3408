#include "imaging/processing/effects/kinds/Words.h"

const TIEEffectKind TContrastEffect::Kind = {
    .Operation = peContrast,
    .Code = "CON",
    .Name = "Contrast/Brightness",
    .Fields = [](E& e) -> TIEEffectFields {
        return { { "Contrast_Contrast", &e.Contrast_Contrast }, { "Contrast_Brightness", &e.Contrast_Brightness } };
    },
    .Apply =
        [](TZidarUdProc& proc, const E& e) {
            if (e.Contrast_Contrast != 0)
                proc.Contrast(e.Contrast_Contrast);
            proc.IntensityRGBAll(e.Contrast_Brightness, e.Contrast_Brightness, e.Contrast_Brightness);
            return true;
        },
    .Page = []() -> TEffectControls {
        return { Fine(Slider("Contrast", &E::Contrast_Contrast, -100, 100)),
            Tinted(Grays, Slider("Brightness", &E::Contrast_Brightness, -255, 255)) };
    },
    .Offer = TIEEffectKind::Adjustments,
    .UserText =
        [](const E& e) {
            return Joined({ When(e.Contrast_Contrast, QString::asprintf("Contrast %+d", e.Contrast_Contrast)),
                              When(e.Contrast_Brightness, QString::asprintf("Brightness %+d", e.Contrast_Brightness)) },
                "/");
        },
    .LogText = [](const E&) -> QString { return "Contrast {Contrast_Contrast} Brightness {Contrast_Brightness}"; },
    .Reach = [](const E&) -> std::optional<double> { return 0; },
};
