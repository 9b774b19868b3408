// Layered images: PSD files, and PSB files for images beyond 30,000 pixels a side.
// Follows Adobe's Photoshop File Formats.
//
// A reader gives ie24RGB, or ie1g for black and white; with NativePixelFormat the stored format. Where a file has no
// merged image, its layers are merged.
#pragma once

#include "imaging/bitmap/Progress.h"
#include "imaging/layers/LayerMerging.h"

class TIOParams;

void ReadPSDStream(
    QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly = false);
void WritePSDStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress);
bool IsPSDStream(QIODevice& stream);
bool IEPSDKeepsLayers(const TIELayerList& layers); // others become pixels

// What a file holds that isn't read, or not written again: here layers are pixels.
struct TPSDContents
{
    int Layers = 0; // 0 also for a damaged file
    bool HasTexts = false, HasSmartObjects = false, HasShapes = false;
    bool HasGroups = false, HasEffects = false; // adjustments and fills too
    bool HasSavedSelections = false; // or spot colours; they are written again where they fit
    bool HasInks = false; // the four of printers
};
TPSDContents IEReadPSDContents(QIODevice& stream);

// The layers instead of the merged image, which is read only where there are none. A layer with a mask of its own is
// followed by the mask, as a hidden layer.
void ReadPSDLayers(
    QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, TIELayerList& layers);
// `merged` is the picture that they make together.
void WritePSDLayers(
    QIODevice& stream, const TIEBitmap& merged, TIOParams& params, TProgressRec& progress, const TIELayerList& layers);
