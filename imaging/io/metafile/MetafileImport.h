// From a metafile to the pixels of a bitmap.
#pragma once

#include "imaging/bitmap/Bitmap.h"
#include "imaging/io/metafile/Metafile.h"

struct TIEMetafileImport
{
    int Width = -1,
        Height = -1; // a negative side follows from the other; else one of 0 asks for the drawing's own size
    bool WithAlpha = false; // what isn't painted is transparent
    TColor BackgroundFill = clNone; // clNone: the setting's, else `LastResort`
    bool MaintainAR = true;
    bool Smooth = true;
    TColor LastResort = clWhite;
};

// As the record and the settings ask.
void IEReadMetafile(
    QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, TColor lastResort = clWhite);

void IEImportMetafile(const TIEMetafile& metafile, const TIEMetafileImport& import, TIEBitmap& bitmap,
    TIOParams& params, TProgressRec& progress);

// Fills the record; false, and aborted, for an empty drawing.
bool IEDescribeMetafile(const TIEMetafile& metafile, TIOParams& params, const TProgressRec& progress);

// Draws it over the picture. A negative side follows from the other.
void IEMergeMetafile(
    const TIEMetafile& metafile, TIEBitmap& bitmap, int x, int y, int width, int height, TProgressRec& progress);
