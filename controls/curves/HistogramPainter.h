#pragma once

#include "imaging/processing/tone/ColorCurve.h"

class QPainter;

// The counts of one channel as a hill over the width of `rect`, in that channel's colour; the largest reaches its top.
// `cutPeaks` keeps a white sky or a plain backdrop from flattening all the rest.
void PaintHistogram(QPainter& painter, const QRectF& rect, const TIECurveHistograms& histograms,
    TIECurveChannel channel, bool cutPeaks, bool enabled = true);
