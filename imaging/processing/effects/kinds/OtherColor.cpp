#include "imaging/processing/effects/kinds/Words.h"

namespace {

bool Recolour(TZidarUdProc& proc, const E& e)
{
    if (e.OtherColor_Method == iecmGrayScale)
        proc.ConvertToGray();
    else if (e.OtherColor_Method == iecmSepia)
        proc.ConvertToSepia(20);
    else if (e.OtherColor_Method == iecmColorize)
        proc.Colorize(e.Colorize_Hue, e.Colorize_Saturation, e.Colorize_Luminosity);
    else if (e.OtherColor_Method == iecmNegative)
        proc.Negative();
    else if (e.OtherColor_Method == iecmGrayWorld)
        proc.WhiteBalance_GrayWorld();
    else
        return false;
    return true;
}

QStringList ColorMethods()
{
    return { "Gray Scale", "Sepia", "Colorize", "Negative", "Gray World" };
}

} // namespace

const TIEEffectKind TOtherColorEffect::Kind = {
    .Operation = peOtherColor,
    .Code = "COL",
    .Name = "Color Effects",
    .Fields = [](E& e) -> TIEEffectFields {
        return {
            { "OtherColor_Method", &e.OtherColor_Method, 11300 },
            { "Colorize_Hue", &e.Colorize_Hue, 11300 },
            { "Colorize_Saturation", &e.Colorize_Saturation, 11300 },
            { "Colorize_Luminosity", &e.Colorize_Luminosity, 11300, 1 },
        };
    },
    .Apply = Recolour,
    .Page = []() -> TEffectControls {
        const TEffectCondition colorize = Is(&E::OtherColor_Method, iecmColorize);
        return { Choice("Effect", &E::OtherColor_Method, ColorMethods()),
            When(colorize, Tinted(Hues(0), Slider("Hue", &E::Colorize_Hue, 0, 359, "°"))),
            When(colorize, Tinted(Saturations, Slider("Saturation", &E::Colorize_Saturation, 0, 99))),
            When(colorize, Tinted(Grays, Slider("Luminosity", &E::Colorize_Luminosity, 0, 3, {}, 2))) };
    },
    .Method = &E::OtherColor_Method,
    .UserText = [](const E& e) { return ColorMethods().value(e.OtherColor_Method); },
    .NeedsAllChannels = true,
    .Reach = [](const E& e) { return e.OtherColor_Method == iecmGrayWorld ? std::nullopt : std::optional(0.0); },
};
