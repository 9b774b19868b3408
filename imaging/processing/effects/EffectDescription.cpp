// A description in words, for logs and for users.
#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/effects/ImageEffect.h"
#include "imaging/processing/engine/FilterPresets.h"
#include "platform/ColorText.h"

#include <QRegularExpression>

namespace {

// Each {key} becomes that parameter's text.
QString Filled(const TIEImageEffect& effect, const QString& pattern)
{
    QStringList parts = pattern.split(QRegularExpression("[{}]"));
    for (qsizetype i = 1; i < parts.size(); i += 2)
        parts[i] = effect.GetProperty(parts[i]);
    return parts.join(QString());
}

QString When(bool condition, const QString& text)
{
    return condition ? text : QString();
}

QString Joined(QStringList parts, const QString& separator, const QString& withoutAny)
{
    parts.removeAll(QString());
    return parts.isEmpty() ? withoutAny : parts.join(separator);
}

QString ResizeSuffix(const TIEImageEffect& e)
{
    const int width = IERound(e.Resize_Width), height = IERound(e.Resize_Height);
    if (!e.Resize_ByPercent)
        return QString::asprintf(" - %dx%d", width, height);
    return e.Resize_MaintainAR || e.Resize_Width == e.Resize_Height
        ? QString::asprintf(" - %d%%", width)
        : QString::asprintf(" - %d%% / %d%%", width, height);
}

QString UserText(const TIEImageEffect& e)
{
    const QString name = IEPreviewEffectToStr(e.Operation);
    const QStringList methods = IEEffectMethodNames(e.Operation);
    switch (e.Operation) {
    case peContrast:
        return Joined({ When(e.Contrast_Contrast, QString::asprintf("Contrast %+d", e.Contrast_Contrast)),
                          When(e.Contrast_Brightness, QString::asprintf("Brightness %+d", e.Contrast_Brightness)) },
            "/", name);
    case peRotate:
        return Joined({ When(e.Rotate_Angle != 0, QStringLiteral("Rotate %1°").arg(IERound(e.Rotate_Angle))),
                          When(e.Flip_Horz, "Flip Horizontal"), When(e.Flip_Vert, "Flip Vertical") },
            ", ", name);
    case peSharpen:
        return e.Sharpen_AutoSharp ? "Auto Sharpen" : name;
    case peResize:
        return name + ResizeSuffix(e);
    case peSoftShadow:
        return e.Shadow_Position == iespInner ? "Add Inner Shadow" : name;
    case peAutoEnhance:
        return Joined({ name, methods.value(e.AutoEnhance_Method) }, " - ", name);
    case peSmoothing:
        return methods.value(e.Smooth_Method, name);
    case peOtherColor:
        return methods.value(e.OtherColor_Method, name);
    case peOtherEffects:
        return methods.value(e.OtherEffect_Method, name);
    default:
        return name;
    }
}

// Empty: the log says what the user reads.
QString LogPattern(const TIEImageEffect& e)
{
    switch (e.Operation) {
    case peContrast:
        return "Contrast {Contrast_Contrast} Brightness {Contrast_Brightness}";
    case peHSV:
        return "HSV {HSV_H} {HSV_S} {HSV_V}";
    case peHSL:
        return "HSL {HSL_H} {HSL_S} {HSL_L}";
    case peRGB:
        return "RGB {RGB_R} {RGB_G} {RGB_B}";
    case peUserFilt:
        return "Filter " + IEUserFilterToText(e.UserFilter_Values);
    case peEqualize:
        return "Threshold {Equalization_ThresholdDown} {Equalization_ThresholdUp} "
               "HistEqualize {Equalization_EqDown} {Equalization_EqUp}"
            + When(e.Equalization_AutoEqualize, " (Equalize)");
    case peLevels:
        return "AdjustLevels, In {Levels_Shadow} {Levels_MidTone} {Levels_Highlight}, "
               "Out {Levels_OutShadow} {Levels_OutHighlight}";
    case peColorCurve:
        return "Color curve adjustment";
    case peBumpMap:
        return "Bumpmap {BumpMap_Left} {BumpMap_Top} {BumpMap_Width} {BumpMap_Height} {BumpMap_Src} {BumpMap_Col}";
    case peLens:
        return "Lens {Lens_Left} {Lens_Top} {Lens_Width} {Lens_Height} {Lens_Ref}";
    case peMorph:
        return "Morph {Morph_WinSize} {Morph_Filter}";
    case peRotate:
        return "Rotate {Rotate_Angle}" + When(e.Flip_Horz, " Flip Horizontal") + When(e.Flip_Vert, " Flip Vertical");
    case peFFT:
        return e.FFT_GrayScale ? "FFT  GRAYSCALE " : "FFT  RGB ";
    case peGamma:
        return "GammaCorrection {GammaCorrection_Value} " + When(e.GammaCorrection_Red, "R")
            + When(e.GammaCorrection_Green, "G") + When(e.GammaCorrection_Blue, "B");
    case peSharpen:
        return When(!e.Sharpen_AutoSharp, "Sharpen {Sharpen_Sharpen} {Sharpen_Size}");
    case peSoftShadow:
        return UserText(e) + " {Shadow_Radius} {Shadow_Offset}";
    case peAutoEnhance:
        return When(e.AutoEnhance_Method == ieemGeneral || e.AutoEnhance_Method == ieemToneMapping, "Auto-Enhancement");
    case peCrop:
        return "Crop {Crop_Left},{Crop_Top},{Crop_Right},{Crop_Bottom}";
    case peSmoothing:
        return "Smoothing {Smooth_Strength}";
    case pePixelize:
        return QString::asprintf("Pixelize %d%%", IERound(e.Pixelize_BlockSize * 100));
    case peTransparency:
        return QStringList { "SetTransparentColor: " + IEColorToText(e.Transparency_SourceColor),
            "CastAlpha at {Transparency_OriginX},{Transparency_OriginY}: ",
            "RemoveChromaKey at {Transparency_OriginX},{Transparency_OriginY}: " }
            .value(e.Transparency_Method);
    case peOtherEffects:
        return When(e.OtherEffect_Method == ieomWave,
            "Wave {Wave_Amplitude} {Wave_WaveLength} {Wave_Phase} " + QString::number(e.Wave_Reflect));
    default:
        return {};
    }
}

} // namespace

QStringList IEEffectMethodNames(TPreviewEffect effect)
{
    switch (effect) {
    case peAutoEnhance:
        return { "General", "Tone Mapping", "Stretch Colors", "Enhance Contrast", "White Balance" };
    case peSmoothing:
        return { "Smoothing", "Unsharpen", "Blur", "Remove Isolated Pixels", "Denoising", "Smoothing - Blur",
            "Smoothing - Gaussian", "Smoothing - Median", "Smoothing - Bilateral" };
    case peOtherColor:
        return { "Gray Scale", "Sepia", "Colorize", "Negative", "Gray World" };
    case peOtherEffects:
        return { "Wave", "Reflection", "Pencil Sketch", "Pencil Sketch (Color)", "Swirl", "Cartoonify" };
    default:
        return {};
    }
}

QString TIEImageEffect::Description(bool loggingStr) const
{
    const QString pattern = loggingStr ? LogPattern(*this) : QString();
    return pattern.isEmpty() ? UserText(*this) : Filled(*this, pattern);
}
