#include "imaging/processing/artistic/PencilSketch.h"
#include "imaging/processing/effects/kinds/Spots.h"

namespace {

void ApplyOtherEffect(TZidarUdProc& proc, const E& e)
{
    switch (e.OtherEffect_Method) {
    case ieomReflection:
        return proc.Reflection();
    case ieomPencilSketch:
    case ieomColorSketch:
        return proc.PencilSketch({ .GrayScale = e.OtherEffect_Method == ieomPencilSketch });
    case ieomSwirl:
        return proc.Swirl(e.Swirl_Left, e.Swirl_Top, e.Swirl_Radius, e.Swirl_Twists);
    case ieomCartoonify:
        return proc.Cartoonify(
            e.Cartoonify_LineColor, e.Cartoonify_Overlay, e.Cartoonify_Radius, e.Cartoonify_RemoveNoiseSize, 4, 4, 30);
    default:
        return proc.Wave(e.Wave_Amplitude, e.Wave_WaveLength, e.Wave_Phase, e.Wave_Reflect);
    }
}

QStringList OtherMethods()
{
    return { "Wave", "Reflection", "Pencil Sketch", "Pencil Sketch (Color)", "Swirl", "Cartoonify" };
}

TEffectControls OtherEffectsPage()
{
    const auto method = [](TIEOtherMethod shown) { return Is(&E::OtherEffect_Method, shown); };
    const auto swirl = [&](const QString& caption, int E::*length, C::TScale scale) {
        C control = When(method(ieomSwirl), Pixels(caption, length, scale));
        control.LeastText = "Auto";
        return control;
    };
    return { Choice("Effect", &E::OtherEffect_Method, OtherMethods()),
        When(method(ieomWave), Slider("Amplitude", &E::Wave_Amplitude, 0, 200, " px")),
        When(method(ieomWave), Slider("Wavelength", &E::Wave_WaveLength, 1, 500, " px")),
        When(method(ieomWave), Slider("Phase", &E::Wave_Phase, 0, 359, "°")),
        When(method(ieomWave), Check("Reflective", &E::Wave_Reflect)),
        When(method(ieomSwirl), Slider("Twists", &E::Swirl_Twists, -5, 5, {}, 2)),
        swirl("Radius", &E::Swirl_Radius, C::ImageHeights), swirl("Left", &E::Swirl_Left, C::ImageWidths),
        Beside(swirl("Top", &E::Swirl_Top, C::ImageHeights)),
        When(method(ieomCartoonify), Slider("Smoothing", &E::Cartoonify_Radius, 0, 10, " px")),
        When(method(ieomCartoonify), Slider("Drop specks", &E::Cartoonify_RemoveNoiseSize, 0, 100, " px")),
        When(method(ieomCartoonify), Color("Lines", &E::Cartoonify_LineColor)),
        When(method(ieomCartoonify), Beside(Check("Overlay", &E::Cartoonify_Overlay))) };
}

bool ReduceOtherEffect(E& e, const TIEReduction& reduce)
{
    reduce(e.Swirl_Radius, e.Swirl_Left, e.Swirl_Top);
    if (!e.Wave_Reflect) // there it is a factor
        reduce(e.Wave_Amplitude);
    return e.OtherEffect_Method == ieomWave
        ? reduce(e.Wave_WaveLength)
        : e.OtherEffect_Method == ieomReflection || e.OtherEffect_Method == ieomSwirl;
}

bool IsSwirl(const E& e)
{
    return e.OtherEffect_Method == ieomSwirl;
}

void PaintSwirl(QPainter& painter, const E& e, QSize size)
{
    if (!IsSwirl(e))
        return;
    const QSizeF image = size;
    const double x = e.Swirl_Left == -1 ? image.width() / 2 : e.Swirl_Left,
                 y = e.Swirl_Top == -1 ? image.height() / 2 : e.Swirl_Top;
    const double radius =
        std::min({ e.Swirl_Radius == -1 ? x : e.Swirl_Radius, x, y, image.width() - x, image.height() - y });
    PaintSpot(painter, { x, y }, radius, radius);
}

} // namespace

const TIEEffectKind TOtherEffects::Kind = {
    .Operation = peOtherEffects,
    .Code = "EFF",
    .Name = "Image Effects",
    .Fields = [](E& e) -> TIEEffectFields {
        return {
            { "OtherEffect_Method", &e.OtherEffect_Method, 11300 },
            { "Wave_Amplitude", &e.Wave_Amplitude },
            { "Wave_WaveLength", &e.Wave_WaveLength },
            { "Wave_Phase", &e.Wave_Phase },
            { "Wave_Reflect", &e.Wave_Reflect },
            { "Swirl_Left", &e.Swirl_Left, 13200, -1 },
            { "Swirl_Top", &e.Swirl_Top, 13200, -1 },
            { "Swirl_Radius", &e.Swirl_Radius, 13200, -1 },
            { "Swirl_Twists", &e.Swirl_Twists, 13200, 1 },
            { "Cartoonify_LineColor", TIEColorPlace { &e.Cartoonify_LineColor }, 13600 },
            { "Cartoonify_Overlay", &e.Cartoonify_Overlay, 13600 },
            { "Cartoonify_Radius", &e.Cartoonify_Radius, 13600, 2 },
            { "Cartoonify_RemoveNoiseSize", &e.Cartoonify_RemoveNoiseSize, 13600, 20 },
        };
    },
    .Apply = [](TZidarUdProc& proc, const E& e) { return ApplyOtherEffect(proc, e), true; },
    .Page = OtherEffectsPage,
    .Offer = TIEEffectKind::Effects,
    .Method = &E::OtherEffect_Method,
    .UserText = [](const E& e) { return OtherMethods().value(e.OtherEffect_Method); },
    .LogText =
        [](const E& e) {
            return When(e.OtherEffect_Method == ieomWave,
                "Wave {Wave_Amplitude} {Wave_WaveLength} {Wave_Phase} " + QString::number(e.Wave_Reflect));
        },
    .ChangesOutline = [](const E& e) { return e.OtherEffect_Method == ieomReflection; },
    .NeedsAllChannels = true,
    .Reduce = ReduceOtherEffect,
    .Hint = [](const E& e) { return IsSwirl(e) ? "Drag on the source to place the swirl." : ""; },
    .HasTool = IsSwirl,
    .Drag = [](E& e, const TIEBitmap&, const TEffectDrag& drag) { Place(drag.To, e.Swirl_Left, e.Swirl_Top); },
    .PaintMarks = PaintSwirl,
};
