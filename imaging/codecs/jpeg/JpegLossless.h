// Turns, mirrors and cuts JPEG files without compressing their images again.
#pragma once

#include "imaging/bitmap/Progress.h"
#include "imaging/io/libjpeg/JpegEngine.h"

#include <QRect>
#include <QString>

struct TJpegLosslessOptions
{
    TIEJpegTransform Transform = iejtNone;
    QRect Cut; // what iejtCut keeps; begins at the block that holds the corner
    bool ForceGrayscale = false;
    TIEJpegCopyMarkers CopyMarkers = jcCopyAll;
    bool UpdateEXIF = false; // a thumbnail where there was none and, unless it is cut, orientation 1
    bool Trim = true; // edges of incomplete blocks that can't be moved are dropped, else they stay where they are
    bool RefuseDamaged = false; // of which a part would be gone
    bool KeepFilm = false; // that phones put behind a photo
};

// The width and height that was cut off. A failure sets Aborting, and what was written is of no use.
QSize IEJpegTransformStream(
    QIODevice& input, QIODevice& output, TProgressRec& progress, const TJpegLosslessOptions& options);
