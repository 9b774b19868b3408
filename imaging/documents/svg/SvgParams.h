// Settings for SVG files that hold for the whole process. Programs set them at start, before any work.
#pragma once

#include "imaging/bitmap/Pixels.h"

#include <QString>

struct TIESVGParams
{
    bool AllowWebDownload = false; // of pictures that a file only refers to
    TColor ForceBackground = clNone;
    int MaxLayerSize = 10000; // pixels of a side
    int MaxPointCount = 5000000; // a path may have twice as many
    int MaxTagCount = 2000; // of lists of tags, layers and definitions
    QString Attribution; // a comment in written files
};

inline TIESVGParams& IESVGParams()
{
    static TIESVGParams params;
    return params;
}
