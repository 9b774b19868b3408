// The code that an undo entry records for the operation that made it. Callers rely on the numbers.
#pragma once

enum TIEOperationCode : int {
    ieopNoUndo = -1, // makes no undo entry
    ieopUnknown = 0,

    // Geometry
    ieopFlipHorizontal = 48,
    ieopFlipVertical = 49,
    ieopRotate = 84,

    // Size and cropping

    // Distortions

    // Tone
    ieopNegative = 68,

    // Colour

    // Channels and pixel formats

    // Filters
    ieopBlur = 14,

    // Morphology and noise

    // Alpha and shadows

    // Fills, text and drawing

    // Enhancement

    // Analysis and hidden data

    // Clipboard and layers
};
