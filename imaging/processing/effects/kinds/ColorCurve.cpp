#include "imaging/processing/effects/kinds/Words.h"

#include "imaging/bitmap/Exception.h"

TIEColorCurves IECurvesOf(const TIEImageEffect& effect)
{
    TIEColorCurves curves;
    const QStringList channels = QString::fromLatin1(effect.ColorCurve_CurvePoints).split('|');
    try {
        for (int count = 1; !effect.ColorCurve_CurvePoints.isEmpty() && count <= channels.size(); ++count)
            curves.ReadCurveFromStr(channels.first(count).join('|'));
    } catch (const EIEException&) { // the channels before the damaged one count
    }
    return curves;
}

const TIEEffectKind TColorCurveEffect::Kind = {
    .Operation = peColorCurve,
    .Code = "CRV",
    .Name = "Color Curve",
    .Fields = [](E& e) -> TIEEffectFields {
        return {
            { "ColorCurve_Points", &e.ColorCurve_CurvePoints, 10005 },
            { "ColorCurve_Channel", &e.ColorCurve_Channel, 10005 },
        };
    },
    .Apply =
        [](TZidarUdProc& proc, const E& e) {
            proc.ProcessWholeImage({}, { ieopNoUndo, iehpInStep }, ietProcessing, { ie24RGB, ie32RGB, ie48RGB },
                [&](TIEBitmap& bitmap) { IECurvesOf(e).ApplyCurve(bitmap); });
            return true;
        },
    .Page = []() -> TEffectControls {
        return { Choice("Channel", &E::ColorCurve_Channel, { "RGB", "Red", "Green", "Blue" }) };
    },
    .LogText = [](const E&) -> QString { return "Color curve adjustment"; },
    .LineKeys = "ColorCurve_Channel ColorCurve_Points",
    .Reach = [](const E&) -> std::optional<double> { return 0; },
    .Hint = [](const E&) { return "Click to add a point, drag to move it, right-click to remove it."; },
};
