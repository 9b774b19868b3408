#include "imaging/processing/effects/kinds/Spots.h"

const TIEEffectKind TLensEffect::Kind = {
    .Operation = peLens,
    .Code = "LEN",
    .Name = "Lens",
    .Fields = [](E& e) -> TIEEffectFields {
        return {
            { "Lens_Left", &e.Lens_Left },
            { "Lens_Top", &e.Lens_Top },
            { "Lens_Width", &e.Lens_Width },
            { "Lens_Height", &e.Lens_Height },
            { "Lens_Ref", &e.Lens_Ref, TIEEffectField::Always, 1.7 },
            { "Lens_Auto", &e.Lens_Auto, TIEEffectField::Always, 0, TIEEffectField::OfDialog },
        };
    },
    .Apply =
        [](TZidarUdProc& proc, const E& e) {
            return proc.Lens(e.Lens_Left, e.Lens_Top, e.Lens_Width, e.Lens_Height, e.Lens_Ref), true;
        },
    .Page = []() -> TEffectControls {
        return { Slider("Refraction", &E::Lens_Ref, -5, 5, {}, 2), Pixels("Left", &E::Lens_Left, C::ImageWidths),
            Beside(Pixels("Top", &E::Lens_Top, C::ImageHeights)), Pixels("Width", &E::Lens_Width, C::ImageWidths),
            Beside(Pixels("Height", &E::Lens_Height, C::ImageHeights)) };
    },
    .Offer = TIEEffectKind::Effects,
    .LogText = [](const E&) -> QString { return "Lens {Lens_Left} {Lens_Top} {Lens_Width} {Lens_Height} {Lens_Ref}"; },
    .Reduce =
        [](E& e, const TIEReduction& reduce) {
            return reduce(e.Lens_Width, e.Lens_Height, e.Lens_Left, e.Lens_Top), true;
        },
    .Settle =
        [](E& e, const E& before, QSize image) {
            constexpr TSpot Lens = { &E::Lens_Left, &E::Lens_Top, &E::Lens_Width, &E::Lens_Height, &E::Lens_Auto };
            const int shorter = std::min(image.width(), image.height());
            SettleSpot(Lens, e, before, image, QSize(shorter, shorter) * 0.75);
        },
    .Hint = [](const E&) { return "Drag on the source to place the lens."; },
    .HasTool = [](const E&) { return true; },
    .Drag = [](E& e, const TIEBitmap&, const TEffectDrag& drag) { Place(drag.To, e.Lens_Left, e.Lens_Top); },
    .PaintMarks =
        [](QPainter& painter, const E& e, QSize) {
            PaintSpot(painter, QPointF(e.Lens_Left, e.Lens_Top), e.Lens_Width / 2.0, e.Lens_Height / 2.0);
        },
};
