#include "imaging/processing/effects/ApplyEffect.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/Rounding.h"
#include "imaging/bitmap/SavedSelection.h"
#include "imaging/processing/artistic/PencilSketch.h"
#include "imaging/processing/engine/Proc.h"
#include "imaging/processing/filters/Smoothing.h"
#include "imaging/processing/fourier/FtImage.h"
#include "imaging/processing/geometry/Flip.h"
#include "imaging/processing/geometry/TurnedPlace.h"
#include "imaging/processing/pixels/ColorRows.h"
#include "imaging/processing/resample/ResampleMask.h"
#include "imaging/processing/resample/ResampleSize.h"
#include "platform/Streams.h"

namespace {

using TEffect = const TIEImageEffect&;

QSize SizeOf(TZidarUdProc& proc)
{
    return { proc.IEBitmap().Width(), proc.IEBitmap().Height() };
}

void Contrast(TZidarUdProc& proc, TEffect e)
{
    if (e.Contrast_Contrast != 0)
        proc.Contrast(e.Contrast_Contrast);
    proc.IntensityRGBAll(e.Contrast_Brightness, e.Contrast_Brightness, e.Contrast_Brightness);
}

void Equalize(TZidarUdProc& proc, TEffect e)
{
    proc.Threshold(e.Equalization_ThresholdDown, e.Equalization_ThresholdUp, TRGB(), TColor2TRGB(clWhite));
    proc.HistEqualize(e.Equalization_EqDown, e.Equalization_EqUp);
    if (e.Equalization_AutoEqualize)
        proc.HistAutoEqualize();
}

bool Morph(TZidarUdProc& proc, TEffect e)
{
    constexpr std::array Filters = { &TZidarUdProc::Maximum, &TZidarUdProc::Minimum, &TZidarUdProc::Opening,
        &TZidarUdProc::Closing };
    if (size_t(e.Morph_Filter) >= Filters.size())
        return false;
    (proc.*Filters[size_t(e.Morph_Filter)])(e.Morph_WinSize);
    return true;
}

void Rotate(TZidarUdProc& proc, TEffect e)
{
    if (e.Flip_Horz)
        proc.Flip(fdHorizontal);
    if (e.Flip_Vert)
        proc.Flip(fdVertical);
    if (e.Rotate_AndCrop && e.Rotate_Angle != 0)
        proc.RotateAndCrop(e.Rotate_Angle, e.Rotate_Antialias, 1.3, e.Rotate_CropAlgorithm);
    else
        proc.Rotate(e.Rotate_Angle, e.Rotate_Antialias, e.Rotate_BackgroundColor);
}

void RemoveFrequencies(TZidarUdProc& proc, TEffect e)
{
    const std::unique_ptr<TIEFtImage> transform = proc.FTCreateImage(e.FFT_GrayScale ? ieitGrayscale : ieitRGB);
    if (TIEMask zone = IEFrequencyZone(e, SizeOf(proc)); !zone.IsEmpty()) {
        IEResampleMask(zone, transform->ComplexWidth(), transform->ComplexHeight());
        transform->ClearZone(zone);
    }
    proc.FTConvertFrom(*transform);
}

void Enhance(TZidarUdProc& proc, TEffect e)
{
    const int quality = std::max(e.AutoEnhance1_Quality, 1);
    switch (e.AutoEnhance_Method) {
    case ieemToneMapping:
        return proc.AutoEnhance3(e.AutoEnhance3_Gamma, e.AutoEnhance3_Saturation);
    case ieemStretchColors:
        return proc.AdjustGainOffset();
    case ieemEnhanceContrast:
        return proc.WallisFilter();
    case ieemWhiteBalance:
        return proc.WhiteBalance_AutoWhite();
    default:
        return proc.AutoEnhance1(IETrunc((quality + 3.0) * (quality + 3.0)), e.AutoEnhance1_Slope, e.AutoEnhance1_Range,
            std::max(quality / 2, 1));
    }
}

bool Crop(TZidarUdProc& proc, TEffect e)
{
    const QRect kept = IECroppedRect(e, SizeOf(proc));
    const bool plain = e.Crop_Shape == iesRectangle;
    if (kept.isEmpty() || (plain && !(e.Crop_Left || e.Crop_Top || e.Crop_Right || e.Crop_Bottom)))
        return false;
    if (plain)
        proc.Crop(kept, e.Crop_BackgroundColor);
    else
        proc.Crop(kept.left(), kept.top(), kept.right(), kept.bottom(), e.Crop_Shape, e.Crop_BackgroundColor);
    const auto added = [](int margin) { return IETrunc(-std::min<double>(margin, 0)); };
    proc.ImageResize(
        added(e.Crop_Left), added(e.Crop_Top), added(e.Crop_Right), added(e.Crop_Bottom), 255, e.Crop_BackgroundColor);
    return true;
}

void ApplyCurves(TZidarUdProc& proc, TEffect e)
{
    proc.ProcessWholeImage({}, ieopNoUndo, ietProcessing, { ie24RGB, ie32RGB, ie48RGB },
        [&](TIEBitmap& bitmap) { IECurvesOf(e).ApplyCurve(bitmap); });
}

// The deviation whose Gaussian fills a window of that many pixels.
double DeviationOfWindow(int side)
{
    return 0.15 * side + 0.35;
}

bool Smooth(TZidarUdProc& proc, TEffect e)
{
    constexpr int AnyColor = -1;
    const int strength = e.Smooth_Strength;
    const auto filter = [&](auto smooth, auto amount) {
        proc.ProcessWholeImage({}, ieopNoUndo, ietProcessing, ie24RGB,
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

bool MakeTransparent(TZidarUdProc& proc, TEffect e)
{
    const int x = e.Transparency_OriginX, y = e.Transparency_OriginY;
    if (e.Transparency_Method == ietmChromaKey)
        proc.RemoveChromaKey(
            x, y, e.Transparency_ChromaTolerance, e.Transparency_ChromaSaturation, e.Transparency_Feathering);
    else if (e.Transparency_Method == ietmColor)
        proc.SetTransparentColors(IEResolvedRGB(e.Transparency_SourceColor), e.Transparency_ColorTolerance, 0);
    else if (e.Transparency_Method == ietmFloodFill)
        proc.CastAlpha(x, y, 0, e.Transparency_ColorTolerance, 1, e.Transparency_MaxFilter);
    else
        return false;
    if (e.Transparency_Method != ietmChromaKey && e.Transparency_Feathering > 0)
        proc.FeatherAlphaEdges(e.Transparency_Feathering);
    return true;
}

bool Recolour(TZidarUdProc& proc, TEffect e)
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

void OtherEffect(TZidarUdProc& proc, TEffect e)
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

// The operations that take any parameters.
void Run(TZidarUdProc& proc, TEffect e)
{
    switch (e.Operation) {
    case peContrast:
        return Contrast(proc, e);
    case peHSV:
        return proc.HSVvar(e.HSV_H, e.HSV_S, e.HSV_V);
    case peHSL:
        return proc.HSLvar(e.HSL_H, e.HSL_S, e.HSL_L);
    case peRGB:
        return proc.IntensityRGBAll(e.RGB_R, e.RGB_G, e.RGB_B);
    case peUserFilt:
        return proc.ApplyFilter(e.UserFilter_Values);
    case peEqualize:
        return Equalize(proc, e);
    case peBumpMap:
        return proc.BumpMapping(
            e.BumpMap_Left, e.BumpMap_Top, e.BumpMap_Width, e.BumpMap_Height, e.BumpMap_Src, e.BumpMap_Col);
    case peLens:
        return proc.Lens(e.Lens_Left, e.Lens_Top, e.Lens_Width, e.Lens_Height, e.Lens_Ref);
    case peRotate:
        return Rotate(proc, e);
    case peFFT:
        return RemoveFrequencies(proc, e);
    case peGamma:
        return proc.GammaCorrect(e.GammaCorrection_Value,
            TIEChannels(e.GammaCorrection_Red * iecRed | e.GammaCorrection_Green * iecGreen
                | e.GammaCorrection_Blue * iecBlue));
    case peSharpen:
        return e.Sharpen_AutoSharp ? proc.AutoSharp(e.Sharpen_Sharpen)
                                   : proc.Sharpen(e.Sharpen_Sharpen, e.Sharpen_Size);
    case peResize: {
        const QSize size = IEResizedSize(e, SizeOf(proc));
        return proc.Resample(size.width(), size.height(), e.Resize_QualityFilter);
    }
    case peSoftShadow:
        return proc.AddSoftShadow(e.Shadow_Radius, e.Shadow_Offset, e.Shadow_Position, true, e.Shadow_Color, 100, 128);
    case peAutoEnhance:
        return Enhance(proc, e);
    case peColorCurve:
        return ApplyCurves(proc, e);
    case peLevels:
        return proc.AdjustLevels(
            e.Levels_Shadow, e.Levels_MidTone, e.Levels_Highlight, e.Levels_OutShadow, e.Levels_OutHighlight);
    case pePixelize:
        return proc.Pixelize(e.Pixelize_BlockSize, true);
    default:
        return OtherEffect(proc, e);
    }
}

} // namespace

bool IEApplyEffect(TIEBitmap& bitmap, const TIEImageEffect& effect, const TIEProgressEvent& onProgress)
{
    if (bitmap.IsEmpty())
        return false;
    TZidarUdProc proc(bitmap);
    proc.OnProgress = onProgress;
    switch (effect.Operation) {
    case peAll:
        return false;
    case peMorph:
        return Morph(proc, effect);
    case peCrop:
        return Crop(proc, effect);
    case peSmoothing:
        return Smooth(proc, effect);
    case peTransparency:
        return MakeTransparent(proc, effect);
    case peOtherColor:
        return Recolour(proc, effect);
    default:
        Run(proc, effect);
        return true;
    }
}

QSize IEResizedSize(const TIEImageEffect& effect, QSize image)
{
    const auto side = [&](double wanted, int present) {
        const double pixels = effect.Resize_ByPercent ? present * wanted / 100 : wanted;
        return IERound(effect.Resize_ByPercent && wanted > 0 ? std::max(pixels, 1.0) : pixels);
    };
    int width = side(effect.Resize_Width, image.width()), height = side(effect.Resize_Height, image.height());
    IEResolveResampleSize(width, height, image.width(), image.height(), effect.Resize_MaintainAR);
    return { width, height };
}

QRect IECroppedRect(const TIEImageEffect& effect, QSize image)
{
    const auto across = [&](int margin) { return std::clamp(margin, 0, image.width()); };
    const auto down = [&](int margin) { return std::clamp(margin, 0, image.height()); };
    return QRect(QPoint(), image)
        .adjusted(
            across(effect.Crop_Left), down(effect.Crop_Top), -across(effect.Crop_Right), -down(effect.Crop_Bottom));
}

QTransform IEPictureMove(const TIEImageEffect& effect, QSize before, QSize after)
{
    switch (effect.Operation) {
    case peRotate:
        return IETurnOf(effect.Rotate_Angle, before, after);
    case peResize:
        return QTransform::fromScale(double(after.width()) / before.width(), double(after.height()) / before.height());
    case peSoftShadow:
        return QTransform::fromTranslate((after.width() - before.width()) / 2, (after.height() - before.height()) / 2);
    case peCrop:
        return QTransform::fromTranslate(-effect.Crop_Left, -effect.Crop_Top);
    default:
        return {};
    }
}

TIEMask IEFrequencyZone(const TIEImageEffect& effect, QSize image)
{
    const QSize preview = TIEFtImage::CalcSuitableSourceSize(image.width(), image.height());
    const int side = TIEFtImage::CalcFFTImageSize(preview.width(), preview.height());
    TIEBlockStream stream(effect.FFT_Selection);
    if (TIESavedSelection saved; saved.LoadFromStream(stream, { side, side }, true) && !saved.Mask.IsEmpty())
        return std::move(saved.Mask);
    TIEMask zone;
    IECheckMemory(zone.AllocateBits(side, side, 1));
    const auto within = [side](int place) { return std::clamp(place, -1, side); };
    const QRect rect(QPoint(within(effect.FFT_Left()), within(effect.FFT_Top())),
        QPoint(within(effect.FFT_Right()), within(effect.FFT_Bottom())));
    if (effect.FFT_Selection.isEmpty() && effect.FFT_Left() >= 0 && rect.isValid())
        zone.DrawRectangle(rect, 1);
    return zone;
}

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
