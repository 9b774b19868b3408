#include "imaging/processing/effects/kinds/Words.h"

namespace {

TEffectControl Level(const QString& caption, TRGB E::*levels)
{
    const auto set = [=](E& e, double value) {
        const TIECurveChannel edited = IEEqualizedChannel(e);
        for (const auto& [channel, part] :
            { std::pair(ieccRed, &TRGB::r), { ieccGreen, &TRGB::g }, { ieccBlue, &TRGB::b } })
            if (edited == channel || edited == ieccRGB)
                e.*levels.*part = IELimit255(IERound(value));
    };
    return Tinted(Grays, Slider(caption, { [=](const E& e) { return IEEqualizedLevel(e, e.*levels); }, set }, 0, 255));
}

void ChooseChannel(E& e, double channel)
{
    e.Equalization_Gray = channel == int(ieccRGB);
    e.Equalization_Red = channel == int(ieccRed);
    e.Equalization_Green = channel == int(ieccGreen);
    e.Equalization_Blue = channel == int(ieccBlue);
}

} // namespace

TIECurveChannel IEEqualizedChannel(const TIEImageEffect& e)
{
    return e.Equalization_Gray ? ieccRGB
        : e.Equalization_Red   ? ieccRed
        : e.Equalization_Green ? ieccGreen
        : e.Equalization_Blue  ? ieccBlue
                               : ieccRGB;
}

uint8_t IEEqualizedLevel(const TIEImageEffect& effect, TRGB levels)
{
    return std::array { uint8_t((levels.r + levels.g + levels.b) / 3), levels.r, levels.g,
        levels.b }[IEEqualizedChannel(effect)];
}

const TIEEffectKind TEqualizeEffect::Kind = {
    .Operation = peEqualize,
    .Code = "EQU",
    .Name = "Adjust Histogram",
    .Fields = [](E& e) -> TIEEffectFields {
        return {
            { "Equalization_ThresholdDown", &e.Equalization_ThresholdDown },
            { "Equalization_ThresholdUp", &e.Equalization_ThresholdUp },
            { "Equalization_EqDown", &e.Equalization_EqDown },
            { "Equalization_EqUp", &e.Equalization_EqUp },
            { "Equalization_AutoEqualize", &e.Equalization_AutoEqualize, 10000 },
            { "Equalization_Gray", &e.Equalization_Gray, 10004 },
            { "Equalization_Blue", &e.Equalization_Blue, 10004 },
            { "Equalization_Green", &e.Equalization_Green, 10004 },
            { "Equalization_Red", &e.Equalization_Red, 10004 },
        };
    },
    .Apply =
        [](TZidarUdProc& proc, const E& e) {
            proc.Threshold(e.Equalization_ThresholdDown, e.Equalization_ThresholdUp, TRGB(), TColor2TRGB(clWhite));
            proc.HistEqualize(e.Equalization_EqDown, e.Equalization_EqUp);
            if (e.Equalization_AutoEqualize)
                proc.HistAutoEqualize();
            return true;
        },
    .Page = []() -> TEffectControls {
        return { Choice("Channel", { IEEqualizedChannel, ChooseChannel }, { "All", "Red", "Green", "Blue" }),
            Level("Stretch from", &E::Equalization_EqDown), Level("Stretch to", &E::Equalization_EqUp),
            Level("Black up to", &E::Equalization_ThresholdDown), Level("White above", &E::Equalization_ThresholdUp),
            Check("Equalize", &E::Equalization_AutoEqualize) };
    },
    .Offer = TIEEffectKind::Adjustments,
    .LogText =
        [](const E& e) {
            return "Threshold {Equalization_ThresholdDown} {Equalization_ThresholdUp} "
                   "HistEqualize {Equalization_EqDown} {Equalization_EqUp}"
                + When(e.Equalization_AutoEqualize, " (Equalize)");
        },
    .Reach = [](const E& e) { return e.Equalization_AutoEqualize ? std::nullopt : std::optional(0.0); },
};
