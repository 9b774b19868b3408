// Redraws a picture in pencil strokes. Each node of a coarse grid of colours gets a hatching, denser for dark colours
// and turned by the hue; a pixel mixes those of the nodes around its colour, and edges are darkened.
#pragma once

#include "imaging/bitmap/Progress.h"

class TIEBitmap;

struct TIEPencilStyle
{
    bool GrayScale = true;
    int LevelSteps = 2; // of the grid in each channel; below 2 raises "Invalid steps value"
    int MaxTextures = 2147483647; // the grid gets coarser until no more hatchings are needed, or they fit into memory
    int EdgeBlurAmount = 4; // side of the window in which edges are measured
    double EdgeAmount = 0.5;
    double LineThickness = 1;
    double DarkeningFactor = 0.1; // of the ink
    double LineAlpha = 0.1;
    double LineDensity = 0.5;
    double Lightness = 4;
    bool AntialiasedLines = false;
};

// For ie24RGB of at least 2 x 2 pixels. The same picture and style give the same strokes.
void IEPencilSketch(TIEBitmap& bitmap, const TIEPencilStyle& style, const TIEProgressEvent& onProgress = {});
