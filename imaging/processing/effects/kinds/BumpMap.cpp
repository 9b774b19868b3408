#include "imaging/processing/effects/kinds/Spots.h"

const TIEEffectKind TBumpMapEffect::Kind = {
    .Operation = peBumpMap,
    .Code = "MAP",
    .Name = "Bump Map",
    .Fields = [](E& e) -> TIEEffectFields {
        return {
            { "BumpMap_Left", &e.BumpMap_Left },
            { "BumpMap_Top", &e.BumpMap_Top },
            { "BumpMap_Width", &e.BumpMap_Width },
            { "BumpMap_Height", &e.BumpMap_Height },
            { "BumpMap_Col", &e.BumpMap_Col },
            { "BumpMap_Src", &e.BumpMap_Src },
            { "BumpMap_Auto", &e.BumpMap_Auto, TIEEffectField::Always, 0, TIEEffectField::OfDialog },
        };
    },
    .Apply =
        [](TZidarUdProc& proc, const E& e) {
            proc.BumpMapping(
                e.BumpMap_Left, e.BumpMap_Top, e.BumpMap_Width, e.BumpMap_Height, e.BumpMap_Src, e.BumpMap_Col);
            return true;
        },
    .Page = []() -> TEffectControls {
        const TEffectValue color = { [](const E& e) { return TRGB2TColor(e.BumpMap_Col); },
            [](E& e, double value) { e.BumpMap_Col = TColor2TRGB(TColor(value)); } };
        return { Pixels("Left", &E::BumpMap_Left, C::ImageWidths),
            Beside(Pixels("Top", &E::BumpMap_Top, C::ImageHeights)),
            Pixels("Width", &E::BumpMap_Width, C::ImageWidths, 0, 2),
            Beside(Pixels("Height", &E::BumpMap_Height, C::ImageHeights, 0, 2)),
            Slider("Image", &E::BumpMap_Src, 0, 100, " %"), Color("Light", color) };
    },
    .Offer = TIEEffectKind::Effects,
    .LogText = [](const E&) -> QString {
        return "Bumpmap {BumpMap_Left} {BumpMap_Top} {BumpMap_Width} {BumpMap_Height} {BumpMap_Src} {BumpMap_Col}";
    },
    .Reduce =
        [](E& e, const TIEReduction& reduce) {
            return reduce(e.BumpMap_Width, e.BumpMap_Height, e.BumpMap_Left, e.BumpMap_Top);
        },
    .Settle =
        [](E& e, const E& before, QSize image) {
            constexpr TSpot Lamp = { &E::BumpMap_Left, &E::BumpMap_Top, &E::BumpMap_Width, &E::BumpMap_Height,
                &E::BumpMap_Auto };
            SettleSpot(Lamp, e, before, image, image * 0.75);
        },
    .Hint = [](const E&) { return "Drag on the source to place the light."; },
    .HasTool = [](const E&) { return true; },
    .Drag = [](E& e, const TIEBitmap&, const TEffectDrag& drag) { Place(drag.To, e.BumpMap_Left, e.BumpMap_Top); },
    .PaintMarks =
        [](QPainter& painter, const E& e, QSize) {
            PaintSpot(painter, QPointF(e.BumpMap_Left, e.BumpMap_Top), e.BumpMap_Width, e.BumpMap_Height);
        },
};
