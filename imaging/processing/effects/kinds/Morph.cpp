#include "imaging/processing/effects/kinds/Words.h"

const TIEEffectKind TMorphEffect::Kind = {
    .Operation = peMorph,
    .Code = "MOR",
    .Name = "Morphing Filter",
    .Fields = [](E& e) -> TIEEffectFields {
        return { { "Morph_Filter", &e.Morph_Filter }, { "Morph_WinSize", &e.Morph_WinSize } };
    },
    .Apply =
        [](TZidarUdProc& proc, const E& e) {
            constexpr std::array Filters = { &TZidarUdProc::Maximum, &TZidarUdProc::Minimum, &TZidarUdProc::Opening,
                &TZidarUdProc::Closing };
            if (size_t(e.Morph_Filter) >= Filters.size())
                return false;
            (proc.*Filters[size_t(e.Morph_Filter)])(e.Morph_WinSize);
            return true;
        },
    .Page = []() -> TEffectControls {
        return { Choice("Filter", &E::Morph_Filter, { "Maximum", "Minimum", "Opening", "Closing" }),
            Slider("Radius", &E::Morph_WinSize, 1, 50, " px") };
    },
    .Offer = TIEEffectKind::Effects,
    .Method = &E::Morph_Filter,
    .LogText = [](const E&) -> QString { return "Morph {Morph_WinSize} {Morph_Filter}"; },
    .Reach = [](const E& e) -> std::optional<double> { return 2.0 * e.Morph_WinSize; },
    .Reduce = [](E& e, const TIEReduction& reduce) { return reduce(e.Morph_WinSize); },
    .Hint = [](const E&) { return HintToSeeDetails; },
};
