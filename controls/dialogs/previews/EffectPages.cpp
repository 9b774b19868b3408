#include "controls/dialogs/previews/EffectPages.h"

namespace {

using E = TIEImageEffect;
using C = TEffectControl;
using TControls = std::vector<C>;

// ---- The words that pages are written in

C Slider(
    const QString& caption, TEffectValue value, double least, double most, const QString& suffix = {}, int decimals = 0)
{
    return { C::Slider, caption, std::move(value), least, most, C::Plain, decimals, suffix };
}

C Pixels(const QString& caption, TEffectValue value, C::TScale scale, double least = 0, double most = 1)
{
    return { C::Slider, caption, std::move(value), least, most, scale, 0, " px" };
}

C Check(const QString& caption, TEffectValue value)
{
    return { C::Check, caption, std::move(value) };
}

C Color(const QString& caption, TEffectValue value)
{
    return { C::Color, caption, std::move(value) };
}

C Choice(const QString& caption, TEffectValue value, const QStringList& namesByNumber)
{
    C control = { C::Choice, caption, std::move(value) };
    for (const QString& name : namesByNumber)
        control.Choices.emplace_back(name, double(control.Choices.size()));
    return control;
}

C Beside(C control)
{
    control.Beside = true;
    return control;
}

C Fine(C control)
{
    control.Fine = true;
    return control;
}

C Tinted(const QList<QColor>& gradient, C control)
{
    control.Gradient = gradient;
    return control;
}

C When(TEffectCondition shown, C control)
{
    control.Shown = std::move(shown);
    return control;
}

template <typename T, typename... Values> TEffectCondition Is(T E::*field, Values... values)
{
    return [=](const E& e) { return ((e.*field == values) || ...); };
}

TEffectValue Percent(double E::*fraction)
{
    return { [=](const E& e) { return e.*fraction * 100; }, [=](E& e, double value) { e.*fraction = value / 100; } };
}

TEffectValue Transparent(TColor E::*color)
{
    return { [=](const E& e) { return e.*color == clNone; },
        [=](E& e, double on) { e.*color = on != 0 ? clNone : clBlack; } };
}

const QList<QColor> Grays = { Qt::black, Qt::white }, Saturations = { QColor(150, 150, 150), QColor(235, 70, 60) };

QList<QColor> Hues(int first)
{
    QList<QColor> hues;
    for (int degrees = 0; degrees <= 360; degrees += 60)
        hues += QColor::fromHsv((first + degrees) % 360, 190, 235);
    return hues;
}

// ---- Tone and colour

TControls HuePage(int E::*hue, int E::*saturation, const QString& thirdName, int E::*third)
{
    return { Tinted(Hues(180), Slider("Hue", hue, -180, 180, "°")),
        Tinted(Saturations, Slider("Saturation", saturation, -100, 100)),
        Tinted(Grays, Slider(thirdName, third, -100, 100)) };
}

TControls EqualizePage()
{
    const auto chooseChannel = [](E& e, double channel) {
        e.Equalization_Gray = channel == int(ieccRGB);
        e.Equalization_Red = channel == int(ieccRed);
        e.Equalization_Green = channel == int(ieccGreen);
        e.Equalization_Blue = channel == int(ieccBlue);
    };
    const auto level = [](const QString& caption, TRGB E::*levels) {
        const auto set = [=](E& e, double value) {
            const TIECurveChannel edited = EqualizedChannel(e);
            for (const auto& [channel, part] :
                { std::pair(ieccRed, &TRGB::r), { ieccGreen, &TRGB::g }, { ieccBlue, &TRGB::b } })
                if (edited == channel || edited == ieccRGB)
                    e.*levels.*part = IELimit255(IERound(value));
        };
        return Tinted(
            Grays, Slider(caption, { [=](const E& e) { return EqualizedLevel(e, e.*levels); }, set }, 0, 255));
    };
    return { Choice("Channel", { EqualizedChannel, chooseChannel }, { "All", "Red", "Green", "Blue" }),
        level("Stretch from", &E::Equalization_EqDown), level("Stretch to", &E::Equalization_EqUp),
        level("Black up to", &E::Equalization_ThresholdDown), level("White above", &E::Equalization_ThresholdUp),
        Check("Equalize", &E::Equalization_AutoEqualize) };
}

TControls EnhancePage()
{
    const TEffectCondition general = Is(&E::AutoEnhance_Method, ieemGeneral),
                           toneMapping = Is(&E::AutoEnhance_Method, ieemToneMapping);
    return { Choice("Method", &E::AutoEnhance_Method, IEEffectMethodNames(peAutoEnhance)),
        When(general, Slider("Slope", &E::AutoEnhance1_Slope, 1, 89, "°")),
        When(general, Slider("Range", &E::AutoEnhance1_Range, 1, 100, " %")),
        When(general, Slider("Quality", &E::AutoEnhance1_Quality, 1, 10)),
        When(toneMapping, Slider("Gamma", &E::AutoEnhance3_Gamma, 0.05, 2, {}, 2)),
        When(toneMapping, Tinted(Saturations, Slider("Saturation", &E::AutoEnhance3_Saturation, 0, 200, " %"))) };
}

TControls OtherColorPage()
{
    const TEffectCondition colorize = Is(&E::OtherColor_Method, iecmColorize);
    return { Choice("Effect", &E::OtherColor_Method, IEEffectMethodNames(peOtherColor)),
        When(colorize, Tinted(Hues(0), Slider("Hue", &E::Colorize_Hue, 0, 359, "°"))),
        When(colorize, Tinted(Saturations, Slider("Saturation", &E::Colorize_Saturation, 0, 99))),
        When(colorize, Tinted(Grays, Slider("Luminosity", &E::Colorize_Luminosity, 0, 3, {}, 2))) };
}

// ---- Size and outline

TControls RotatePage()
{
    const TEffectCondition cropped = Is(&E::Rotate_AndCrop, true), uncropped = Is(&E::Rotate_AndCrop, false);
    return { Fine(Slider("Angle", &E::Rotate_Angle, -180, 180, "°", 1)),
        Choice("Quality", &E::Rotate_Antialias, { "Nearest pixel", "Fast", "Bilinear", "Bicubic" }),
        Check("Flip horizontal", &E::Flip_Horz), Beside(Check("Flip vertical", &E::Flip_Vert)),
        Check("Crop the corners", &E::Rotate_AndCrop),
        When(cropped, Choice("Image is a", &E::Rotate_CropAlgorithm, { "Skewed document", "Tilted photo" })),
        When(uncropped, Color("Corners", &E::Rotate_BackgroundColor)),
        When(uncropped, Beside(Check("Transparent", Transparent(&E::Rotate_BackgroundColor)))) };
}

TControls ResizePage()
{
    const TEffectCondition percent = Is(&E::Resize_ByPercent, true), pixels = Is(&E::Resize_ByPercent, false);
    return { Choice("Unit", &E::Resize_ByPercent, { "Pixels", "Percent" }),
        When(percent, Slider("Width", &E::Resize_Width, 1, 400, " %", 1)),
        When(percent, Slider("Height", &E::Resize_Height, 1, 400, " %", 1)),
        When(pixels, Pixels("Width", &E::Resize_Width, C::ImageWidths, 0, 4)),
        When(pixels, Pixels("Height", &E::Resize_Height, C::ImageHeights, 0, 4)),
        Check("Keep proportions", &E::Resize_MaintainAR),
        Choice("Filter", &E::Resize_QualityFilter,
            { "None", "Triangle", "Hermite", "Bell", "B-Spline", "Lanczos 3", "Mitchell", "Nearest", "Linear",
                "Fast linear", "Bilinear", "Bicubic" }) };
}

TControls CropPage()
{
    C ratio = { C::Choice, "Proportions",
        { [](const E& e) { return e.Crop_LockAspectRatio > 0 ? e.Crop_LockAspectRatio : -1; },
            TEffectValue(&E::Crop_LockAspectRatio).Set } };
    ratio.Choices = { { "Free", -1 }, { "1 : 1", 1 }, { "5 : 4", 5 / 4.0 }, { "4 : 3", 4 / 3.0 }, { "3 : 2", 3 / 2.0 },
        { "16 : 9", 16 / 9.0 }, { "4 : 5", 4 / 5.0 }, { "3 : 4", 3 / 4.0 }, { "2 : 3", 2 / 3.0 },
        { "9 : 16", 9 / 16.0 } };
    return { Pixels("Left", &E::Crop_Left, C::ImageWidths, -0.5),
        Beside(Pixels("Right", &E::Crop_Right, C::ImageWidths, -0.5)),
        Pixels("Top", &E::Crop_Top, C::ImageHeights, -0.5),
        Beside(Pixels("Bottom", &E::Crop_Bottom, C::ImageHeights, -0.5)), ratio, { C::Shape, "Shape", &E::Crop_Shape },
        Color("Background", &E::Crop_BackgroundColor),
        When([](const E& e) { return e.Crop_Shape != iesRectangle; },
            Beside(Check("Transparent", Transparent(&E::Crop_BackgroundColor)))) };
}

// ---- Effects

TControls BumpMapPage()
{
    const TEffectValue color = { [](const E& e) { return TRGB2TColor(e.BumpMap_Col); },
        [](E& e, double value) { e.BumpMap_Col = TColor2TRGB(TColor(value)); } };
    return { Pixels("Left", &E::BumpMap_Left, C::ImageWidths), Beside(Pixels("Top", &E::BumpMap_Top, C::ImageHeights)),
        Pixels("Width", &E::BumpMap_Width, C::ImageWidths, 0, 2),
        Beside(Pixels("Height", &E::BumpMap_Height, C::ImageHeights, 0, 2)),
        Slider("Image", &E::BumpMap_Src, 0, 100, " %"), Color("Light", color) };
}

TControls TransparencyPage()
{
    const auto method = [](auto... methods) { return Is(&E::Transparency_Method, methods...); };
    const TEffectCondition atPoint = method(ietmFloodFill, ietmChromaKey);
    return { Choice("Remove", &E::Transparency_Method,
                 { "A color everywhere", "The area around a point", "A backdrop (chroma key)" }),
        When(method(ietmColor), Color("Color", &E::Transparency_SourceColor)),
        When(atPoint, Pixels("Left", &E::Transparency_OriginX, C::ImageWidths)),
        When(atPoint, Beside(Pixels("Top", &E::Transparency_OriginY, C::ImageHeights))),
        When(method(ietmColor, ietmFloodFill), Slider("Tolerance", &E::Transparency_ColorTolerance, 0, 255)),
        When(method(ietmChromaKey), Slider("Tolerance", Percent(&E::Transparency_ChromaTolerance), 0, 100, " %")),
        When(method(ietmChromaKey), Slider("Saturation", &E::Transparency_ChromaSaturation, 0, 99)),
        Slider("Feathering", &E::Transparency_Feathering, 0, 50, " px"),
        When(method(ietmFloodFill), Check("Grow by a pixel", &E::Transparency_MaxFilter)) };
}

TControls OtherEffectsPage()
{
    const auto method = [](TIEOtherMethod shown) { return Is(&E::OtherEffect_Method, shown); };
    const auto swirl = [&](const QString& caption, int E::*length, C::TScale scale) {
        C control = When(method(ieomSwirl), Pixels(caption, length, scale));
        control.LeastText = "Auto";
        return control;
    };
    return { Choice("Effect", &E::OtherEffect_Method, IEEffectMethodNames(peOtherEffects)),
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

} // namespace

std::vector<TEffectControl> EffectControls(TPreviewEffect effect)
{
    switch (effect) {
    case peContrast:
        return { Fine(Slider("Contrast", &E::Contrast_Contrast, -100, 100)),
            Tinted(Grays, Slider("Brightness", &E::Contrast_Brightness, -255, 255)) };
    case peHSV:
        return HuePage(&E::HSV_H, &E::HSV_S, "Value", &E::HSV_V);
    case peHSL:
        return HuePage(&E::HSL_H, &E::HSL_S, "Lightness", &E::HSL_L);
    case peRGB:
        return { Tinted({ 0x30C8D8, 0xA0A0A0, 0xE83C3C }, Slider("Red", &E::RGB_R, -255, 255)),
            Tinted({ 0xD040C8, 0xA0A0A0, 0x38C048 }, Slider("Green", &E::RGB_G, -255, 255)),
            Tinted({ 0xE8D038, 0xA0A0A0, 0x3C64E8 }, Slider("Blue", &E::RGB_B, -255, 255)) };
    case peEqualize:
        return EqualizePage();
    case peBumpMap:
        return BumpMapPage();
    case peLens:
        return { Slider("Refraction", &E::Lens_Ref, -5, 5, {}, 2), Pixels("Left", &E::Lens_Left, C::ImageWidths),
            Beside(Pixels("Top", &E::Lens_Top, C::ImageHeights)), Pixels("Width", &E::Lens_Width, C::ImageWidths),
            Beside(Pixels("Height", &E::Lens_Height, C::ImageHeights)) };
    case peMorph:
        return { Choice("Filter", &E::Morph_Filter, { "Maximum", "Minimum", "Opening", "Closing" }),
            Slider("Radius", &E::Morph_WinSize, 1, 50, " px") };
    case peRotate:
        return RotatePage();
    case peFFT:
        return { Check("Gray scale", &E::FFT_GrayScale) };
    case peGamma:
        return { Tinted(Grays, Fine(Slider("Gamma", &E::GammaCorrection_Value, 0.1, 5, {}, 2))),
            Check("Red", &E::GammaCorrection_Red), Beside(Check("Green", &E::GammaCorrection_Green)),
            Beside(Check("Blue", &E::GammaCorrection_Blue)) };
    case peSharpen:
        return { Slider("Amount", &E::Sharpen_Sharpen, 0, 100),
            Check("Only along edges (Auto Sharpen)", &E::Sharpen_AutoSharp),
            When(Is(&E::Sharpen_AutoSharp, false), Slider("Size", &E::Sharpen_Size, 2, 30, " px")) };
    case peResize:
        return ResizePage();
    case peSoftShadow:
        return { Choice("Position", &E::Shadow_Position,
                     { "Top left", "Top right", "Bottom left", "Bottom right", "All around", "Inside" }),
            Slider("Radius", &E::Shadow_Radius, 0, 100, " px"),
            When([](const E& e) { return e.Shadow_Position < iespAll; },
                Slider("Offset", &E::Shadow_Offset, 0, 200, " px")),
            Color("Color", &E::Shadow_Color) };
    case peAutoEnhance:
        return EnhancePage();
    case peCrop:
        return CropPage();
    case peColorCurve:
        return { Choice("Channel", &E::ColorCurve_Channel, { "RGB", "Red", "Green", "Blue" }) };
    case peLevels:
        return { Tinted(Grays, Slider("Shadows", &E::Levels_Shadow, 0, 254)),
            Tinted(Grays, Slider("Midtones", &E::Levels_MidTone, 1, 254)),
            Tinted(Grays, Slider("Highlights", &E::Levels_Highlight, 1, 255)),
            Tinted(Grays, Slider("Output black", &E::Levels_OutShadow, 0, 255)),
            Tinted(Grays, Slider("Output white", &E::Levels_OutHighlight, 0, 255)) };
    case peSmoothing:
        return { Choice("Method", &E::Smooth_Method, IEEffectMethodNames(peSmoothing)),
            Slider("Strength", &E::Smooth_Strength, 1, 50) };
    case pePixelize:
        return { Slider("Block size", Percent(&E::Pixelize_BlockSize), 0.1, 20, " %", 1) };
    case peTransparency:
        return TransparencyPage();
    case peOtherColor:
        return OtherColorPage();
    case peOtherEffects:
        return OtherEffectsPage();
    default:
        return {};
    }
}

std::vector<TPreviewEffect> EffectPageOrder()
{
    return { peContrast, peLevels, peColorCurve, peGamma, peEqualize, peHSL, peHSV, peRGB, peAutoEnhance, peOtherColor,
        peSharpen, peSmoothing, peFFT, peRotate, peCrop, peResize, peSoftShadow, peTransparency, peUserFilt, peMorph,
        peLens, peBumpMap, pePixelize, peOtherEffects };
}

TIECurveChannel EqualizedChannel(const TIEImageEffect& e)
{
    return e.Equalization_Gray ? ieccRGB
        : e.Equalization_Red   ? ieccRed
        : e.Equalization_Green ? ieccGreen
        : e.Equalization_Blue  ? ieccBlue
                               : ieccRGB;
}

uint8_t EqualizedLevel(const TIEImageEffect& effect, TRGB levels)
{
    return std::array { uint8_t((levels.r + levels.g + levels.b) / 3), levels.r, levels.g,
        levels.b }[EqualizedChannel(effect)];
}
