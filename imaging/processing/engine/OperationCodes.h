// What the engine knows of an operation besides its work: the code that an undo entry records, on whose number callers
// rely, what becomes of pixels that can't be seen, and where it leaves the others.
#pragma once

#include "imaging/processing/pixels/HiddenColors.h"

enum TIEPlaces : uint8_t {
    iepStay,
    iepCover, // under something else, all or some of them
    iepMove, // as the operation tells by TellPictureMoved
    iepBend // where no move tells
};

class TIEOperation
{
public:
    constexpr TIEOperation(int code, TIEHiddenPixels hidden, TIEPlaces places = iepStay)
        : Hidden(hidden)
        , Places(places)
        , fCode(code)
    { }
    constexpr operator int() const { return fCode; }

    TIEHiddenPixels Hidden;
    TIEPlaces Places;

private:
    int fCode;
};

// Codes that any operation can have: `{ ieopUnknown, iehpInStep }`.
constexpr int ieopNoUndo = -1; // makes no undo entry
constexpr int ieopUnknown = 0;

// Geometry
constexpr TIEOperation ieopFlipHorizontal(48, iehpInStep, iepMove);
constexpr TIEOperation ieopFlipVertical(49, iehpInStep, iepMove);
constexpr TIEOperation ieopRotate(84, iehpInStep, iepMove);
constexpr TIEOperation ieopRotateAndCrop(85, iehpInStep, iepMove);

// Size and cropping
constexpr TIEOperation ieopCrop(38, iehpInStep, iepMove);
constexpr TIEOperation ieopMakeTile(59, iehpInStep, iepBend);
constexpr TIEOperation ieopResample(82, iehpInStep, iepMove);
constexpr TIEOperation ieopResizeCanvas(83, iehpInStep, iepMove);

// Distortions
constexpr TIEOperation ieopBumpMapping(15, iehpFaintToo);
constexpr TIEOperation ieopLens(58, iehpInStep, iepBend);
constexpr TIEOperation ieopPerspectiveDraw(72, iehpInStep, iepBend);
constexpr TIEOperation ieopProjectDraw(74, iehpInStep, iepBend);
constexpr TIEOperation ieopRadialStretch(75, iehpInStep, iepBend);
constexpr TIEOperation ieopWave(102, iehpInStep, iepBend);

// Tone
constexpr TIEOperation ieopContrast(23, iehpInStep);
constexpr TIEOperation ieopGammaCorrect(51, iehpInStep);
constexpr TIEOperation ieopHistAutoEqualize(52, iehpFaintToo);
constexpr TIEOperation ieopHistEqualize(53, iehpInStep);
constexpr TIEOperation ieopIntensityRGBAll(57, iehpInStep);
constexpr TIEOperation ieopThreshold(94, iehpInStep);
constexpr TIEOperation ieopThreshold2(95, iehpInStep);
constexpr TIEOperation ieopAdjustLevels(135, iehpInStep);
constexpr TIEOperation ieopNegative(68, iehpInStep);

// Colour
constexpr TIEOperation ieopCastColorRange(18, iehpInStep);
constexpr TIEOperation ieopConvertToGray(34, iehpInStep);
constexpr TIEOperation ieopConvertToSepia(36, iehpInStep);
constexpr TIEOperation ieopHSLvar(54, iehpInStep);
constexpr TIEOperation ieopHSVvar(55, iehpInStep);
constexpr TIEOperation ieopMatchHSVRange(61, iehpInStep);
constexpr TIEOperation ieopMerge(64, iehpInStep);
constexpr TIEOperation ieopMergeWithMask(65, iehpInStep, iepCover);

// Channels and pixel formats
constexpr TIEOperation ieopConvertToBW_FloydSteinberg(30, iehpInStep);
constexpr TIEOperation ieopConvertToColors(26, iehpCovered);
constexpr TIEOperation ieopConvertToPaletteType(27, iehpCovered);
constexpr TIEOperation ieopConvertTo24Bit(28, iehpInStep);
constexpr TIEOperation ieopConvertToOwnPalette(29, iehpCovered);
constexpr TIEOperation ieopConvertToBWOrdered(32, iehpInStep);
constexpr TIEOperation ieopConvertToBWThreshold(33, iehpInStep);
constexpr TIEOperation ieopConvertToPalette(35, iehpCovered);
constexpr TIEOperation ieopSetFromRGBChannels(133, iehpInStep);

// Filters
constexpr TIEOperation ieopApplyFilter(9, iehpInStep);
constexpr TIEOperation ieopConvolve(37, iehpInStep);
constexpr TIEOperation ieopMedianFilter(63, iehpFaintToo);
constexpr TIEOperation ieopWallisFilter(101, iehpFaintToo);
constexpr TIEOperation ieopBlur(14, iehpInStep);

// Morphology and noise
constexpr TIEOperation ieopClosing(21, iehpFaintToo);
constexpr TIEOperation ieopDeinterlace(41, iehpInStep);
constexpr TIEOperation ieopEdgeDetect_ShenCastan(43, iehpInStep);
constexpr TIEOperation ieopEdgeDetect_Sobel(44, iehpInStep);
constexpr TIEOperation ieopMaximum(62, iehpFaintToo);
constexpr TIEOperation ieopMinimum(66, iehpFaintToo);
constexpr TIEOperation ieopOpening(69, iehpFaintToo);
constexpr TIEOperation ieopPaintMark(70, iehpInStep);
constexpr TIEOperation ieopRemoveIsolatedPixels(79, iehpFaintToo);
constexpr TIEOperation ieopRemoveNoise(80, iehpFaintToo);

// Alpha and shadows
constexpr TIEOperation ieopRemoveChromaKey(78, iehpCovered, iepCover);
constexpr TIEOperation ieopSetTransparentColors(90, iehpInStep, iepCover);
constexpr TIEOperation ieopAddInnerShadow(1, iehpInStep);
constexpr TIEOperation ieopAddSoftShadow(2, iehpInStep, iepMove);
constexpr TIEOperation ieopRoundImage(86, iehpInStep, iepCover);

// Fills, text and drawing
constexpr TIEOperation ieopClear(19, iehpInStep);
constexpr TIEOperation ieopClearSel(20, iehpInStep);
constexpr TIEOperation ieopCropSel(39, iehpInStep, iepMove);
constexpr TIEOperation ieopFill(47, iehpInStep);
constexpr TIEOperation ieopInsertText(93, iehpInStep, iepCover);

// Enhancement
constexpr TIEOperation ieopAdjustGainOffset(4, iehpInStep);
constexpr TIEOperation ieopAutoEnhance1(10, iehpFaintToo);
constexpr TIEOperation ieopAutoEnhance2(11, iehpFaintToo);
constexpr TIEOperation ieopAutoEnhance3(12, iehpFaintToo);
constexpr TIEOperation ieopAutoSharp(13, iehpFaintToo);
constexpr TIEOperation ieopRemoveRedEyes(81, iehpInStep);
constexpr TIEOperation ieopSharpen(91, iehpFaintToo);
constexpr TIEOperation ieopUnsharpMask(100, iehpInStep);
constexpr TIEOperation ieopWhiteBalance_AutoWhite(103, iehpInStep);
constexpr TIEOperation ieopWhiteBalance_Coef(104, iehpInStep);
constexpr TIEOperation ieopWhiteBalance_GrayWorld(105, iehpInStep);
constexpr TIEOperation ieopWhiteBalance_WhiteAt(106, iehpInStep);

// Adjustments
constexpr TIEOperation ieopAdjustBrightnessContrastSaturation(3, iehpInStep);
constexpr TIEOperation ieopAdjustLumSatHistogram(5, iehpFaintToo);
constexpr TIEOperation ieopAdjustSaturation(6, iehpInStep);
constexpr TIEOperation ieopAdjustTemperature(7, iehpInStep);
constexpr TIEOperation ieopAdjustTint(8, iehpInStep);
constexpr TIEOperation ieopColorize(22, iehpInStep);
constexpr TIEOperation ieopContrast2(24, iehpFaintToo);
constexpr TIEOperation ieopContrast3(25, iehpInStep);
constexpr TIEOperation ieopConvertToBWLocalThreshold(31, iehpInStep);
constexpr TIEOperation ieopDisposeChannels(42, iehpInStep);
constexpr TIEOperation ieopIntensity(56, iehpInStep);
constexpr TIEOperation ieopMapGrayToColor(60, iehpInStep);
constexpr TIEOperation ieopShiftChannel(92, iehpFaintToo);
constexpr TIEOperation ieopApplyCubeLUT(141, iehpInStep);

// Artistic effects
constexpr TIEOperation ieopMotionBlur(67, iehpInStep);
constexpr TIEOperation ieopRandom(76, iehpInStep);
constexpr TIEOperation ieopSymmetricNearestNeighbour(108, iehpFaintToo);
constexpr TIEOperation ieopPixelize(109, iehpInStep);
constexpr TIEOperation ieopPencilSketch(110, iehpFaintToo);
constexpr TIEOperation ieopWarp(137, iehpInStep, iepBend);
constexpr TIEOperation ieopSwirl(139, iehpInStep, iepBend);
constexpr TIEOperation ieopCartoonify(140, iehpInStep);

// Flood fills and alpha levels
constexpr TIEOperation ieopCastAlpha(16, iehpInStep, iepCover);
constexpr TIEOperation ieopCastColor(17, iehpInStep, iepCover);
constexpr TIEOperation ieopFeatherAlphaEdges(46, iehpInStep);
constexpr TIEOperation ieopReflection(77, iehpInStep, iepBend);
constexpr TIEOperation ieopCastAlphaRange(142, iehpInStep);

// Frequencies and scrambling
constexpr TIEOperation ieopDecrypt(40, iehpInStep, iepBend);
constexpr TIEOperation ieopEncrypt(45, iehpInStep, iepBend);
constexpr TIEOperation ieopFTClearZone(50, iehpFaintToo);

// Analysis and hidden data
constexpr TIEOperation ieopWriteHiddenData(107, iehpInStep);

// What changes the image in other ways
constexpr int ieopApplyEffects = 136;
constexpr int ieopPaste = 71;
constexpr int ieopPasteAtPoint = 73;
constexpr int ieopCutSelection = 87;
constexpr int ieopPasteFitted = 88;
constexpr int ieopPasteStretched = 89;
constexpr int ieopCut = 111;
constexpr int ieopCutLayers = 112;
constexpr int ieopPasteLayers = 113;
constexpr int ieopDeleteSelection = 131;
