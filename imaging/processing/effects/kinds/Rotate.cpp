#include "imaging/processing/effects/kinds/Words.h"

#include "imaging/processing/geometry/Flip.h"
#include "imaging/processing/geometry/TurnedPlace.h"

namespace {

// What users read; the parameter counts to the left.
const TEffectValue TurnToTheRight = { [](const TIEImageEffect& e) { return 0 - e.Rotate_Angle; },
    [](TIEImageEffect& e, double angle) { e.Rotate_Angle = 0 - angle; } };

} // namespace

const TIEEffectKind TRotateEffect::Kind = {
    .Operation = peRotate,
    .Code = "ROT",
    .Name = "Rotate",
    .Fields = [](E& e) -> TIEEffectFields {
        return {
            { "Rotate_Angle", &e.Rotate_Angle },
            { "Rotate_AndCrop", &e.Rotate_AndCrop, 10300 },
            { "Rotate_CropAlgorithm", &e.Rotate_CropAlgorithm, 10300, 1 },
            { "Rotate_BackgroundColor", TIEColorPlace { &e.Rotate_BackgroundColor }, 11300 },
            { "Rotate_Antialias", &e.Rotate_Antialias, 11300, 1 },
            { "Flip_Horz", &e.Flip_Horz, 10003 },
            { "Flip_Vert", &e.Flip_Vert, 10003 },
        };
    },
    .Apply =
        [](TZidarUdProc& proc, const E& e) {
            if (e.Flip_Horz)
                proc.Flip(fdHorizontal);
            if (e.Flip_Vert)
                proc.Flip(fdVertical);
            if (e.Rotate_AndCrop && e.Rotate_Angle != 0)
                proc.RotateAndCrop(e.Rotate_Angle, e.Rotate_Antialias, 1.3, e.Rotate_CropAlgorithm);
            else
                proc.Rotate(e.Rotate_Angle, e.Rotate_Antialias, e.Rotate_BackgroundColor);
            return true;
        },
    .Page = []() -> TEffectControls {
        const TEffectCondition cropped = Is(&E::Rotate_AndCrop, true), uncropped = Is(&E::Rotate_AndCrop, false);
        return { Fine(Slider("Angle", TurnToTheRight, -180, 180, "°", 1)),
            Choice("Quality", &E::Rotate_Antialias, { "Nearest pixel", "Fast", "Bilinear", "Bicubic" }),
            Check("Flip horizontal", &E::Flip_Horz), Beside(Check("Flip vertical", &E::Flip_Vert)),
            Check("Crop the corners", &E::Rotate_AndCrop),
            When(cropped, Choice("Image is a", &E::Rotate_CropAlgorithm, { "Skewed document", "Tilted photo" })),
            When(uncropped, Color("Corners", &E::Rotate_BackgroundColor)),
            When(uncropped, Beside(Check("Transparent", Transparent(&E::Rotate_BackgroundColor)))) };
    },
    .Offer = TIEEffectKind::Effects,
    .UserText =
        [](const E& e) {
            return Joined({ When(e.Rotate_Angle != 0, QStringLiteral("Rotate %1°").arg(IERound(-e.Rotate_Angle))),
                              When(e.Flip_Horz, "Flip Horizontal"), When(e.Flip_Vert, "Flip Vertical") },
                ", ");
        },
    .LogText =
        [](const E& e) {
            return "Rotate {Rotate_Angle}" + When(e.Flip_Horz, " Flip Horizontal")
                + When(e.Flip_Vert, " Flip Vertical");
        },
    .ChangesOutline = [](const E&) { return true; },
    .ChangesProportions = true,
    .NeedsAllChannels = true,
    .PictureMove =
        [](const E& e, QSize before, QSize after) {
            return IEMirroredPlaces(e.Flip_Horz ? fdHorizontal : fdNone, before)
                * IEMirroredPlaces(e.Flip_Vert ? fdVertical : fdNone, before) * IETurnOf(e.Rotate_Angle, before, after);
        },
};
