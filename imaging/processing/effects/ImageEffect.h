// One operation with all its parameters, without an image: what the previews dialog fills and a chain keeps.
#pragma once

#include "imaging/bitmap/ResampleFilter.h"
#include "imaging/drawing/Shapes.h"
#include "imaging/processing/alpha/Shadow.h"
#include "imaging/processing/effects/PreviewEffect.h"
#include "imaging/processing/filters/GraphFilter.h"
#include "imaging/processing/geometry/Crop.h"
#include "imaging/processing/geometry/Rotate.h"
#include "imaging/processing/tone/ColorCurve.h"

// What the fields named _Method choose. They hold plain numbers, since streams and texts may bring any.
enum TIEEnhanceMethod { ieemGeneral, ieemToneMapping, ieemStretchColors, ieemEnhanceContrast, ieemWhiteBalance };
enum TIESmoothMethod {
    iesmSmoothing,
    iesmUnsharpen,
    iesmBlur,
    iesmRemoveIsolatedPixels,
    iesmDenoising,
    iesmBoxBlur, // the strength of this and the next two is the side of a window
    iesmGaussian,
    iesmMedian,
    iesmBilateral
};
enum TIETransparencyMethod { ietmColor, ietmFloodFill, ietmChromaKey };
enum TIEColorMethod { iecmGrayScale, iecmSepia, iecmColorize, iecmNegative, iecmGrayWorld };
enum TIEOtherMethod { ieomWave, ieomReflection, ieomPencilSketch, ieomColorSketch, ieomSwirl, ieomCartoonify };

QStringList IEEffectMethodNames(TPreviewEffect effect); // by number; none where the methods have no names

struct TIEEffectField;

class TIEImageEffect
{
public:
    TIEImageEffect(TPreviewEffect operation = peColorCurve);

    void SetDefaultParams();
    void Assign(const TIEImageEffect& source) { AssignEx(source, peAll); }
    void AssignEx(const TIEImageEffect& source, TPreviewEffects effects); // the parameters of these

    // ---- Stored forms. Failures raise EIEException; what was read until then stays.
    void SaveToStream(QIODevice& stream) const;
    void LoadFromStream(QIODevice& stream);
    void SaveToFile(const QString& fileName) const;
    void LoadFromFile(const QString& fileName);

    QString AsString() const; // "CON/1/20/-5": code, enabled, and the operation's own parameters
    void SetAsString(const QString& text);
    bool ValidEffect() const { return fValidEffect; } // the last text named an operation
    uint32_t AsHash() const; // of all that decides what the effect does

    // ---- One parameter as text. Its key is its name in any case; others raise "Invalid Property".
    QString GetProperty(const QString& prop) const;
    void SetProperty(const QString& prop, const QString& value);
    bool MatchesProperty(const QString& prop, const QString& value) const;

    QString Description(bool loggingStr) const; // for a log, or for the user

    TPreviewEffect Operation;
    bool Enabled = true;
    int DialogHeight = -1, DialogLeft = -1, DialogTop = -1, DialogWidth = -1; // where the dialog stood last

    int Contrast_Contrast = 0, Contrast_Brightness = 0;
    int HSV_H = 0, HSV_S = 0, HSV_V = 0;
    int HSL_H = 0, HSL_S = 0, HSL_L = 0;
    int RGB_R = 0, RGB_G = 0, RGB_B = 0;
    TGraphFilter UserFilter_Values = { { { { 0, 0, 0 }, { 0, 1, 0 }, { 0, 0, 0 } } }, 0 };

    TRGB Equalization_ThresholdDown, Equalization_ThresholdUp = { 255, 255, 255 };
    TRGB Equalization_EqDown, Equalization_EqUp = { 255, 255, 255 };
    bool Equalization_AutoEqualize = false;
    bool Equalization_Gray = true; // this and the next three: the channels that the dialog edits
    bool Equalization_Blue = false, Equalization_Green = false, Equalization_Red = false;

    int BumpMap_Left = 0, BumpMap_Top = 0, BumpMap_Width = 150, BumpMap_Height = 150; // the lamp's place and reach
    TRGB BumpMap_Col = { 255, 255, 255 };
    int BumpMap_Src = 0; // percent of the image's own colour
    bool BumpMap_Auto = true; // the dialog chooses place and size

    int Lens_Left = 0, Lens_Top = 0, Lens_Width = 150, Lens_Height = 150; // its middle and size
    double Lens_Ref = 1.7;
    bool Lens_Auto = true;

    int Morph_Filter = 0; // maximum, minimum, opening, closing
    int Morph_WinSize = 1;

    double Rotate_Angle = 0;
    bool Rotate_AndCrop = false;
    TIECropAlgorithm Rotate_CropAlgorithm = iecaAngledPhoto;
    TColor Rotate_BackgroundColor = clBlack;
    TIEAntialiasMode Rotate_Antialias = ierFast;
    bool Flip_Horz = false, Flip_Vert = false;

    bool GammaCorrection_Red = true, GammaCorrection_Green = true, GammaCorrection_Blue = true;
    double GammaCorrection_Value = 1;

    int Sharpen_Sharpen = 10, Sharpen_Size = 4;
    bool Sharpen_AutoSharp = false;
    int Smooth_Method = iesmSmoothing, Smooth_Strength = 3;

    bool Resize_MaintainAR = true;
    TResampleFilter Resize_QualityFilter; // that of the global settings
    double Resize_Height = 50, Resize_Width = 50;
    bool Resize_ByPercent = true;

    TColor Shadow_Color = clBlack;
    TIEShadowPosition Shadow_Position = iespBottomRight;
    int Shadow_Radius = 3, Shadow_Offset = 3;

    int AutoEnhance_Method = ieemGeneral;
    int AutoEnhance1_Slope = 20, AutoEnhance1_Range = 25, AutoEnhance1_Quality = 5;
    double AutoEnhance3_Gamma = 0.35;
    int AutoEnhance3_Saturation = 80;

    int Crop_Left = 0, Crop_Top = 0, Crop_Right = 0, Crop_Bottom = 0; // margins; negative ones are added
    TColor Crop_BackgroundColor = clBlack;
    TIEShape Crop_Shape = iesRectangle;
    double Crop_LockAspectRatio = -1; // width by height that the dialog keeps; -1 or 0: none

    QByteArray ColorCurve_CurvePoints; // the text of TIEColorCurves
    TIECurveChannel ColorCurve_Channel = ieccRGB;

    uint8_t Levels_Shadow = 0, Levels_MidTone = 128, Levels_Highlight = 255;
    uint8_t Levels_OutShadow = 0, Levels_OutHighlight = 255;

    double Pixelize_BlockSize = 0.02; // a fraction of the image

    int Transparency_Method = ietmColor;
    int Transparency_OriginX = 0, Transparency_OriginY = 0;
    TColor Transparency_SourceColor = clWhite;
    int Transparency_ColorTolerance = 0;
    bool Transparency_MaxFilter = false;
    int Transparency_Feathering = 0;
    double Transparency_ChromaTolerance = 0.21;
    int Transparency_ChromaSaturation = 30;

    int OtherColor_Method = iecmGrayScale;
    int Colorize_Hue = 0, Colorize_Saturation = 99;
    double Colorize_Luminosity = 0.99;

    int OtherEffect_Method = ieomWave;
    int Wave_Amplitude = 10, Wave_WaveLength = 10, Wave_Phase = 0;
    bool Wave_Reflect = false;
    int Swirl_Left = -1, Swirl_Top = -1, Swirl_Radius = -1; // -1: the middle, and as far as fits
    double Swirl_Twists = 1;
    TColor Cartoonify_LineColor = clBlack;
    bool Cartoonify_Overlay = false;
    int Cartoonify_Radius = 2, Cartoonify_RemoveNoiseSize = 20;

    // The frequencies to remove: a saved selection, else the rectangle. Setting one of its sides drops the selection.
    bool FFT_GrayScale = true;
    QByteArray FFT_Selection;
    int FFT_Left() const { return fFFT[0]; }
    int FFT_Top() const { return fFFT[1]; }
    int FFT_Right() const { return fFFT[2]; }
    int FFT_Bottom() const { return fFFT[3]; }
    void SetFFT_Left(int value) { SetFFTSide(0, value); }
    void SetFFT_Top(int value) { SetFFTSide(1, value); }
    void SetFFT_Right(int value) { SetFFTSide(2, value); }
    void SetFFT_Bottom(int value) { SetFFTSide(3, value); }

private:
    std::vector<TIEEffectField> Fields();
    std::vector<TIEEffectField> Fields() const; // only to read
    TIEEffectField FieldNamed(const QString& prop) const;
    void SetFFTSide(size_t side, int value);

    std::array<int, 4> fFFT = { -1, -1, -1, -1 };
    bool fValidEffect = false;
};
