// The actions of a batch: their options, the panels that show them, and the steps they stand for.
#pragma once

#include "editor/batch/BatchJob.h"
#include "editor/geometry/ResizeForm.h"
#include "editor/lossless/LosslessChoices.h"

constexpr int ThumbnailEdge = 160;

enum TBatchAction : int {
    baRotateCW,
    baRotateCCW,
    baResize,
    baBrightnessContrast,
    baGamma,
    baBlurSharpen,
    baHSL,
    baGrayscale,
    baNegative,
    baSepia,
    baColors,
    baAutoLuminosity,
    baAutoSharpness,
    baAutoEqualize,
    baAutoWhiteBalance,
    baGrayWorld,
    baLossless,
    baMetadata
};

class TBatchActions : public TOptionGroup
{
public:
    using TOptionGroup::TOptionGroup;

    static const QStringList& Names();
    QWidget* MakePanel(TBatchAction action);
    void ResetUnits();
    void SetClosesAlways(bool always);

    std::vector<TBatchStep> StepsOf(TBatchAction action) const;

    TLosslessChoices Lossless { this, false, iejtRotate180 };
    TCheckOption CloseAfterTransform { this, "CloseAfterTransform", tr("Close after transform"), false };

private:
    enum TChange : int { Increase, Decrease, NoChange };

    QWidget* MakeDimensionsPanel();
    QWidget* MakeBrightnessPanel();
    QWidget* MakeGammaPanel();
    QWidget* MakeBlurPanel();
    QWidget* MakeLosslessPanel();

    TBatchStep ResizeStep() const;
    std::vector<TBatchStep> BrightnessSteps() const;
    TBatchStep ColorsStep() const;
    std::vector<TBatchStep> MetadataSteps() const;

    const QStringList fUnits = { tr("percent"), tr("pixels") };
    TNumberOption fWidth { this, "edtWidth", tr("Width"), 800, { 1, 25000 } };
    TNumberOption fHeight { this, "edtHeight", tr("Height"), 600, { 1, 25000 } };
    TListOption fWidthUnit { this, "ComboBox2", {}, suPixels, fUnits };
    TListOption fHeightUnit { this, "ComboBox3", {}, suPixels, fUnits };
    TCheckOption fAspectRatio { this, "cbAspectRatio", tr("Aspect ratio"), true,
        { .Hint = tr("Maintain aspect ratio") } };
    TCheckOption fByWidth { this, "CheckBoxWidth", {}, true, { .Hint = tr("The width decides") } };
    TCheckOption fByHeight { this, "CheckBoxHeight", {}, false, { .Hint = tr("The height decides") } };
    TListOption fFilter { this, "cmbFilter", tr("Filter"), rfBicubic, ResampleFilterNames(),
        { .Hint = tr("Destination filter") } };

    const QStringList fChanges = { tr("Increase"), tr("Decrease"), tr("No Change") };
    TListOption fBrightness { this, "BrightnessRadioGroup", tr("Brightness"), NoChange, fChanges };
    TListOption fContrast { this, "ContrastRadioGroup", tr("Contrast"), NoChange, fChanges };
    TNumberOption fAmount { this, "UpDownAmount", tr("Brightness / Contrast Value:"), 50, { 0, 100 } };

    TSliderOption fGammaTenths { this, "TrackBar1", tr("Gamma"), 10, { 1, 100 } };
    TCheckOption fRed { this, "RedCheckBox", tr("Red"), true };
    TCheckOption fGreen { this, "GreenCheckBox", tr("Green"), true };
    TCheckOption fBlue { this, "BlueCheckBox", tr("Blue"), true };

    TListOption fSharpens { this, "BlurSharpenRadioGroup", tr("Blur/Sharpen"), 0, { tr("Blur"), tr("Sharpen") } };
    TNumberOption fBlur { this, "BlurValue", tr("Blur Value:"), 4, { 0, 100 } };
    TSliderOption fAmplitude { this, "TrackBar2", tr("Sharpen Amplitude:"), 1, { 1, 50 } };
    TNumberOption fWindowSize { this, "WindowSizeValue", tr("Window Size:"), 4, { 1, 64 } };

    TSliderOption fHue { this, "HueValue", tr("Hue (H):"), 0, { -180, 180 } };
    TSliderOption fSaturation { this, "SaturationValue", tr("Saturation (S):"), 0, { -100, 100 } };
    TSliderOption fLuminosity { this, "LuminosityValue", tr("Luminosity (L):"), 0, { -100, 100 } };

    TListOption fColors { this, "cmbOutputColor", tr("Colors:"), 5,
        { tr("Black and White"), tr("16 Shades of Gray"), tr("256 Shades of Gray"), tr("16 Colors"), tr("256 Colors"),
            tr("True Color"), tr("32 Bit") },
        { .Hint = tr("Destination file color") } };

    TListOption fMetadata { this, "MetadataRadioGroup", tr("Metadata"), 8,
        { tr("Clear EXIF"), tr("Clear EXIF Thumbnail"), tr("Clear EXIF GPS"), tr("Clear IPTC"), tr("Clear XMP"),
            tr("Clear EXIF and IPTC"), tr("Clear All"), tr("Update EXIF Thumbnail && EXIF Orientation"), {} } };

    QWidget* fCloseBox = nullptr;
};
