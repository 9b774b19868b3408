#include "imaging/processing/effects/kinds/Words.h"

const TIEEffectKind TSoftShadowEffect::Kind = {
    .Operation = peSoftShadow,
    .Code = "SHD",
    .Name = "Add Soft Shadow",
    .Fields = [](E& e) -> TIEEffectFields {
        return {
            { "Shadow_Radius", &e.Shadow_Radius, 10002, 3 },
            { "Shadow_Offset", &e.Shadow_Offset, 10002, 3 },
            { "Shadow_Position", &e.Shadow_Position, 10004, 3 },
            { "Shadow_Color", TIEColorPlace { &e.Shadow_Color }, 10004 },
        };
    },
    .Apply =
        [](TZidarUdProc& proc, const E& e) {
            proc.AddSoftShadow(e.Shadow_Radius, e.Shadow_Offset, e.Shadow_Position, true, e.Shadow_Color);
            return true;
        },
    .Page = []() -> TEffectControls {
        return { Choice("Position", &E::Shadow_Position,
                     { "Top left", "Top right", "Bottom left", "Bottom right", "All around", "Inside" }),
            Slider("Radius", &E::Shadow_Radius, 0, 100, " px"),
            When([](const E& e) { return e.Shadow_Position < iespAll; },
                Slider("Offset", &E::Shadow_Offset, 0, 200, " px")),
            Color("Color", &E::Shadow_Color) };
    },
    .Offer = TIEEffectKind::Effects,
    .UserText = [](const E& e) { return When(e.Shadow_Position == iespInner, "Add Inner Shadow"); },
    .LogText = [](const E& e) { return e.Description(false) + " {Shadow_Radius} {Shadow_Offset}"; },
    .ChangesOutline = [](const E&) { return true; },
    .NeedsAllChannels = true,
    .PictureMove =
        [](const E&, QSize before, QSize after) {
            return QTransform::fromTranslate(
                (after.width() - before.width()) / 2, (after.height() - before.height()) / 2);
        },
    .Reduce = [](E& e, const TIEReduction& reduce) { return reduce(e.Shadow_Radius, e.Shadow_Offset), true; },
};
