#include "imaging/processing/artistic/Cartoon.h"

#include "imaging/bitmap/Blend.h"
#include "imaging/processing/analysis/Averages.h"
#include "imaging/processing/colour/LocalThreshold.h"
#include "imaging/processing/filters/GaussianBlur.h"
#include "imaging/processing/morphology/IsolatedPixels.h"
#include "imaging/processing/pixels/GrayPlane.h"
#include "imaging/processing/pixels/PixelMaps.h"
#include "imaging/processing/pixels/Stages.h"
#include "imaging/processing/tone/Levels.h"
#include "imaging/processing/tone/Negative.h"

namespace {

// What raising the contrast twice about this colour does to each level.
TIELevelTable TwiceHarder(int contrast, TRGB centre)
{
    TIEBitmap ramp = IEWorkBitmap(256, 1, ie24RGB);
    for (int i = 0; i < 3 * 256; ++i)
        ramp.Scanline(0)[i] = uint8_t(i / 3);
    for (int pass = 0; pass < 2; ++pass)
        IEContrast(ramp, TIEArea::Of(ramp), contrast, centre);
    return IEMakeLevelTable([&](int level) { return ramp.GetPixels(level, 0).g; });
}

// As ie8g, dark on white.
TIEBitmap LinesOf(const TIEBitmap& bitmap, const TIECartoonStyle& style, const TIEProgressEvent& onProgress)
{
    const TIEArea all = TIEArea::Of(bitmap);
    TIEStages stages(onProgress);
    TIEBitmap bits;
    IEConvertToBWLocalThreshold(
        bitmap, bits, style.ThresholdWinSize, ietMean, style.ThresholdOffset, false, stages.Between(0, 30));
    if (style.RemoveNoiseSize > 0)
        IERemoveIsolatedPixels1g(bits, all, false, style.RemoveNoiseSize, true, stages.Between(30, 70));
    TIEBitmap lines = IEGrayPlane(bits);
    IEGaussianBlur(lines, style.Radius, stages.Between(70, 90));
    IEMapLevels(lines, all, TwiceHarder(style.ContrastLevel, IECalcAverageRGBAll(lines)), {});
    return lines;
}

} // namespace

void IECartoonify(TIEBitmap& bitmap, const TIECartoonStyle& style, const TIEProgressEvent& onProgress)
{
    if (bitmap.IsEmpty() || !bitmap.CheckFormat(ie24RGB, true))
        return;
    LinesOf(bitmap, style, onProgress).CopyRectTo(bitmap, 0, 0, 0, 0, bitmap.Width(), bitmap.Height(), false);
}

void IECartoonifyLines(
    TIEBitmap& bitmap, TColor lineColor, bool overlay, const TIECartoonStyle& style, const TIEProgressEvent& onProgress)
{
    if (bitmap.IsEmpty() || !bitmap.CheckFormat(ie24RGB, true))
        return;
    TIEBitmap ink = IEWorkBitmap(bitmap.Width(), bitmap.Height(), ie24RGB);
    ink.Fill(lineColor);
    TIEBitmap lines = LinesOf(bitmap, style, onProgress);
    IENegative(lines, 0, 0, lines.Width(), lines.Height());
    ink.AlphaChannel().SwitchTo(lines);
    if (!overlay) {
        bitmap.RemoveAlphaChannel();
        bitmap.Fill(clWhite);
    }
    bitmap.MergeWithAlpha(ink, 0, 0, 255, ielNormal);
}
