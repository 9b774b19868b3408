// The code that an undo entry records for the operation that made it. Callers rely on the numbers.
#pragma once

enum TIEOperationCode : int {
    ieopNoUndo = -1, // makes no undo entry
    ieopUnknown = 0,

    // Geometry
    ieopFlipHorizontal = 48,
    ieopFlipVertical = 49,
    ieopRotate = 84,
    ieopRotateAndCrop = 85,

    // Size and cropping
    ieopCrop = 38,
    ieopMakeTile = 59,
    ieopResample = 82,
    ieopResizeCanvas = 83,

    // Distortions
    ieopBumpMapping = 15,
    ieopLens = 58,
    ieopPerspectiveDraw = 72,
    ieopProjectDraw = 74,
    ieopRadialStretch = 75,
    ieopWave = 102,

    // Tone
    ieopContrast = 23,
    ieopGammaCorrect = 51,
    ieopHistAutoEqualize = 52,
    ieopHistEqualize = 53,
    ieopIntensityRGBAll = 57,
    ieopThreshold = 94,
    ieopThreshold2 = 95,
    ieopAdjustLevels = 135,
    ieopNegative = 68,

    // Colour
    ieopCastColorRange = 18,
    ieopConvertToGray = 34,
    ieopConvertToSepia = 36,
    ieopHSLvar = 54,
    ieopHSVvar = 55,
    ieopMatchHSVRange = 61,
    ieopMerge = 64,
    ieopMergeWithMask = 65,

    // Channels and pixel formats
    ieopConvertToBW_FloydSteinberg = 30,
    ieopConvertToColors = 26,
    ieopConvertToPaletteType = 27,
    ieopConvertTo24Bit = 28,
    ieopConvertToOwnPalette = 29,
    ieopConvertToBWOrdered = 32,
    ieopConvertToBWThreshold = 33,
    ieopConvertToPalette = 35,
    ieopSetFromRGBChannels = 133,

    // Filters
    ieopApplyFilter = 9,
    ieopConvolve = 37,
    ieopMedianFilter = 63,
    ieopWallisFilter = 101,
    ieopBlur = 14,

    // Morphology and noise
    ieopClosing = 21,
    ieopDeinterlace = 41,
    ieopEdgeDetect_ShenCastan = 43,
    ieopEdgeDetect_Sobel = 44,
    ieopMaximum = 62,
    ieopMinimum = 66,
    ieopOpening = 69,
    ieopPaintMark = 70,
    ieopRemoveIsolatedPixels = 79,
    ieopRemoveNoise = 80,

    // Alpha and shadows
    ieopRemoveChromaKey = 78,
    ieopSetTransparentColors = 90,
    ieopAddInnerShadow = 1,
    ieopAddSoftShadow = 2,
    ieopRoundImage = 86,

    // Fills, text and drawing
    ieopClear = 19,
    ieopClearSel = 20,
    ieopCropSel = 39,
    ieopFill = 47,
    ieopInsertText = 93,

    // Enhancement
    ieopAdjustGainOffset = 4,
    ieopAutoEnhance1 = 10,
    ieopAutoEnhance2 = 11,
    ieopAutoEnhance3 = 12,
    ieopAutoSharp = 13,
    ieopRemoveRedEyes = 81,
    ieopSharpen = 91,
    ieopUnsharpMask = 100,
    ieopWhiteBalance_AutoWhite = 103,
    ieopWhiteBalance_Coef = 104,
    ieopWhiteBalance_GrayWorld = 105,
    ieopWhiteBalance_WhiteAt = 106,

    // Adjustments
    ieopAdjustBrightnessContrastSaturation = 3,
    ieopAdjustLumSatHistogram = 5,
    ieopAdjustSaturation = 6,
    ieopAdjustTemperature = 7,
    ieopAdjustTint = 8,
    ieopColorize = 22,
    ieopContrast2 = 24,
    ieopContrast3 = 25,
    ieopConvertToBWLocalThreshold = 31,
    ieopDisposeChannels = 42,
    ieopIntensity = 56,
    ieopMapGrayToColor = 60,
    ieopShiftChannel = 92,
    ieopApplyCubeLUT = 141,

    // Artistic effects
    ieopMotionBlur = 67,
    ieopRandom = 76,
    ieopSymmetricNearestNeighbour = 108,
    ieopPixelize = 109,
    ieopPencilSketch = 110,
    ieopWarp = 137,
    ieopSwirl = 139,
    ieopCartoonify = 140,

    // Flood fills and alpha levels
    ieopCastAlpha = 16,
    ieopCastColor = 17,
    ieopFeatherAlphaEdges = 46,
    ieopReflection = 77,
    ieopCastAlphaRange = 142,

    // Frequencies and scrambling
    ieopDecrypt = 40,
    ieopEncrypt = 45,
    ieopFTClearZone = 50,

    // Effects
    ieopApplyEffects = 136,

    // Analysis and hidden data
    ieopWriteHiddenData = 107,

    // Clipboard and layers
    ieopPaste = 71,
    ieopPasteAtPoint = 73,
    ieopCutSelection = 87,
    ieopPasteFitted = 88,
    ieopPasteStretched = 89,
    ieopCut = 111,
    ieopCutLayers = 112,
    ieopPasteLayers = 113,
    ieopDeleteSelection = 131,
};
