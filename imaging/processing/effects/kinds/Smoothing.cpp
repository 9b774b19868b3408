#include "imaging/processing/effects/kinds/Words.h"

#include "imaging/processing/filters/Smoothing.h"

namespace {

// The deviation whose Gaussian fills a window of that many pixels.
double DeviationOfWindow(int side)
{
    return 0.15 * side + 0.35;
}

bool Smooth(TZidarUdProc& proc, const E& e)
{
    constexpr int AnyColor = -1;
    const int strength = e.Smooth_Strength;
    const auto filter = [&](auto smooth, auto amount) {
        proc.ProcessWholeImage({}, { ieopNoUndo, iehpFaintToo }, ietProcessing, ie24RGB,
            [&](TIEBitmap& bitmap) { smooth(bitmap, amount, proc.OnProgress); });
    };
    switch (e.Smooth_Method) {
    case iesmSmoothing:
        return proc.SymmetricNearestNeighbour(strength), true;
    case iesmUnsharpen:
        return proc.UnsharpMask(strength), true;
    case iesmBlur:
        return proc.Blur(strength), true;
    case iesmRemoveIsolatedPixels:
        return proc.RemoveIsolatedPixels(AnyColor, strength), true;
    case iesmDenoising:
        return filter(IEDenoise, strength), true;
    case iesmBoxBlur:
        return filter(IEBoxBlur, strength), true;
    case iesmGaussian:
        return proc.Blur(DeviationOfWindow(strength)), true;
    case iesmMedian:
        return filter(IEMedianBlur, strength), true;
    case iesmBilateral:
        return filter(IEBilateralFilter, 10 * strength), true;
    default:
        return false;
    }
}

QStringList SmoothMethods()
{
    return { "Smoothing", "Unsharpen", "Blur", "Remove Isolated Pixels", "Denoising", "Smoothing - Blur",
        "Smoothing - Gaussian", "Smoothing - Median", "Smoothing - Bilateral" };
}

} // namespace

const TIEEffectKind TSmoothingEffect::Kind = {
    .Operation = peSmoothing,
    .Code = "SMO",
    .Name = "Smoothing",
    .Fields = [](E& e) -> TIEEffectFields {
        return { { "Smooth_Method", &e.Smooth_Method, 11300 }, { "Smooth_Strength", &e.Smooth_Strength, 10300, 3 } };
    },
    .Apply = Smooth,
    .Page = []() -> TEffectControls {
        return { Choice("Method", &E::Smooth_Method, SmoothMethods()), Slider("Strength", &E::Smooth_Strength, 1, 50) };
    },
    .Method = &E::Smooth_Method,
    .UserText = [](const E& e) { return SmoothMethods().value(e.Smooth_Method); },
    .LogText = [](const E&) -> QString { return "Smoothing {Smooth_Strength}"; },
    .Reach = [](const E& e) -> std::optional<double> { return 4.0 * e.Smooth_Strength; },
    .Reduce =
        [](E& e, const TIEReduction& reduce) {
            return reduce(e.Smooth_Strength) && e.Smooth_Method != iesmRemoveIsolatedPixels
                && e.Smooth_Method != iesmDenoising && e.Smooth_Method != iesmBilateral;
        },
    .Hint = [](const E&) { return HintToSeeDetails; },
};
