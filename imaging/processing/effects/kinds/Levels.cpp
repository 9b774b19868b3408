#include "imaging/processing/effects/kinds/Words.h"

const TIEEffectKind TLevelsEffect::Kind = {
    .Operation = peLevels,
    .Code = "LEV",
    .Name = "Levels",
    .Fields = [](E& e) -> TIEEffectFields {
        return {
            { "Levels_Shadow", &e.Levels_Shadow, 10007 },
            { "Levels_MidTone", &e.Levels_MidTone, 10007, 128 },
            { "Levels_Highlight", &e.Levels_Highlight, 10007, 255 },
            { "Levels_OutShadow", &e.Levels_OutShadow, 10007 },
            { "Levels_OutHighlight", &e.Levels_OutHighlight, 10007, 255 },
        };
    },
    .Apply =
        [](TZidarUdProc& proc, const E& e) {
            proc.AdjustLevels(
                e.Levels_Shadow, e.Levels_MidTone, e.Levels_Highlight, e.Levels_OutShadow, e.Levels_OutHighlight);
            return true;
        },
    .Page = []() -> TEffectControls {
        return { Tinted(Grays, Slider("Shadows", &E::Levels_Shadow, 0, 254)),
            Tinted(Grays, Slider("Midtones", &E::Levels_MidTone, 1, 254)),
            Tinted(Grays, Slider("Highlights", &E::Levels_Highlight, 1, 255)),
            Tinted(Grays, Slider("Output black", &E::Levels_OutShadow, 0, 255)),
            Tinted(Grays, Slider("Output white", &E::Levels_OutHighlight, 0, 255)) };
    },
    .LogText = [](const E&) -> QString {
        return "AdjustLevels, In {Levels_Shadow} {Levels_MidTone} {Levels_Highlight}, "
               "Out {Levels_OutShadow} {Levels_OutHighlight}";
    },
    .Reach = [](const E&) -> std::optional<double> { return 0; },
    .Settle =
        [](E& e, const E& before, QSize) {
            if (e.Levels_Shadow >= e.Levels_Highlight && e.Levels_Shadow != before.Levels_Shadow)
                e.Levels_Highlight = IELimit255(e.Levels_Shadow + 1);
            else if (e.Levels_Shadow >= e.Levels_Highlight)
                e.Levels_Shadow = IELimit255(e.Levels_Highlight - 1);
        },
};
