#include "imaging/processing/effects/kinds/Words.h"

const TIEEffectKind TGammaEffect::Kind = {
    .Operation = peGamma,
    .Code = "GAM",
    .Name = "Gamma Correction",
    .Fields = [](E& e) -> TIEEffectFields {
        return {
            { "GammaCorrection_Value", &e.GammaCorrection_Value },
            { "GammaCorrection_Red", &e.GammaCorrection_Red, 10004 },
            { "GammaCorrection_Green", &e.GammaCorrection_Green, 10004 },
            { "GammaCorrection_Blue", &e.GammaCorrection_Blue, 10004 },
        };
    },
    .Apply =
        [](TZidarUdProc& proc, const E& e) {
            proc.GammaCorrect(e.GammaCorrection_Value,
                TIEChannels(e.GammaCorrection_Red * iecRed | e.GammaCorrection_Green * iecGreen
                    | e.GammaCorrection_Blue * iecBlue));
            return true;
        },
    .Page = []() -> TEffectControls {
        return { Tinted(Grays, Fine(Slider("Gamma", &E::GammaCorrection_Value, 0.1, 5, {}, 2))),
            Check("Red", &E::GammaCorrection_Red), Beside(Check("Green", &E::GammaCorrection_Green)),
            Beside(Check("Blue", &E::GammaCorrection_Blue)) };
    },
    .Offer = TIEEffectKind::Adjustments,
    .LogText =
        [](const E& e) {
            return "GammaCorrection {GammaCorrection_Value} " + When(e.GammaCorrection_Red, "R")
                + When(e.GammaCorrection_Green, "G") + When(e.GammaCorrection_Blue, "B");
        },
    .Reach = [](const E&) -> std::optional<double> { return 0; },
};
