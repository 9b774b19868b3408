#include "imaging/processing/effects/kinds/Words.h"

#include "imaging/processing/engine/FilterPresets.h"

// Its line has a form of its own, and its page an editor.
const TIEEffectKind TUserFilterEffect::Kind = {
    .Operation = peUserFilt,
    .Code = "FLT",
    .Name = "Convolution Filter",
    .Fields = [](E& e) -> TIEEffectFields {
        auto& filter = e.UserFilter_Values.Values;
        return {
            { "UserFilter_Values00", &filter[0][0] },
            { "UserFilter_Values01", &filter[0][1] },
            { "UserFilter_Values02", &filter[0][2] },
            { "UserFilter_Values10", &filter[1][0] },
            { "UserFilter_Values11", &filter[1][1] },
            { "UserFilter_Values12", &filter[1][2] },
            { "UserFilter_Values20", &filter[2][0] },
            { "UserFilter_Values21", &filter[2][1] },
            { "UserFilter_Values22", &filter[2][2] },
            { "UserFilter_Divisor", &e.UserFilter_Values.Divisor },
        };
    },
    .Apply = [](TZidarUdProc& proc, const E& e) { return proc.ApplyFilter(e.UserFilter_Values), true; },
    .Offer = TIEEffectKind::Effects,
    .LogText = [](const E& e) { return "Filter " + IEUserFilterToText(e.UserFilter_Values); },
    .LineKeys = "",
    .Reach = [](const E&) -> std::optional<double> { return 1; },
    .Reduce = [](E&, const TIEReduction&) { return false; },
};
