// Operations for scanned pages and video frames: morphology, specks, edges, and how the lines of a page run.
#include "imaging/processing/engine/Proc.h"

#include "imaging/processing/analysis/Density.h"
#include "imaging/processing/analysis/ShenCastan.h"
#include "imaging/processing/analysis/Skew.h"
#include "imaging/processing/colour/FloydSteinberg.h"
#include "imaging/processing/fills/PaintMark.h"
#include "imaging/processing/filters/Deinterlace.h"
#include "imaging/processing/filters/Sobel.h"
#include "imaging/processing/morphology/IsolatedPixels.h"
#include "imaging/processing/morphology/KFill.h"
#include "imaging/processing/morphology/Morphology.h"
#include "imaging/processing/pixels/PixelMaps.h"

namespace {

void RunMorphology(
    TZidarUdProc& proc, const char* name, const TIEOperation& code, TIEMorphology operation, int windowSize)
{
    proc.ProcessSelection(name, code, { ie1g, ie24RGB }, [&](TIEBitmap& bitmap, const TIEArea& area) {
        IEMorphology(bitmap, windowSize, operation, area, proc.OnProgress);
    });
}

} // namespace

void TZidarUdProc::Maximum(int windowSize)
{
    RunMorphology(*this, "Maximum", ieopMaximum, iemoMaximum, windowSize);
}

void TZidarUdProc::Minimum(int windowSize)
{
    RunMorphology(*this, "Minimum", ieopMinimum, iemoMinimum, windowSize);
}

void TZidarUdProc::Opening(int windowSize)
{
    RunMorphology(*this, "Opening", ieopOpening, iemoOpening, windowSize);
}

void TZidarUdProc::Closing(int windowSize)
{
    RunMorphology(*this, "Closing", ieopClosing, iemoClosing, windowSize);
}

void TZidarUdProc::RemoveIsolatedPixels(int noiseColor, int pixelsCount, bool checkDiagonals)
{
    if (pixelsCount == 0)
        return;
    const bool bits = noiseColor == 0 || noiseColor == 1;
    ProcessSelection("Remove Isolated Pixels", ieopRemoveIsolatedPixels, bits ? ie1g : IEColorFormats,
        [&](TIEBitmap& bitmap, const TIEArea& area) {
            if (bits)
                IERemoveIsolatedPixels1g(bitmap, area, noiseColor != 0, pixelsCount, checkDiagonals, OnProgress);
            else
                IERemoveIsolatedPixelsRGB(bitmap, area, pixelsCount, checkDiagonals, OnProgress);
        });
}

void TZidarUdProc::RemoveNoise(int iterations, bool invertImage)
{
    CheckBitmapAvailable();
    if (iterations != 0)
        ProcessSelection("Remove Noise", ieopRemoveNoise, ie1g,
            [&](TIEBitmap& bitmap, const TIEArea&) { IEKFill(bitmap, true, true, iterations, 3, invertImage); });
}

void TZidarUdProc::PaintMark(int frequency, TRGB color)
{
    ProcessSelection("Paint Mark", ieopPaintMark, ie24RGB,
        [&](TIEBitmap& bitmap, const TIEArea& area) { IEPaintMark(bitmap, area, frequency, color, OnProgress); });
}

void TZidarUdProc::Deinterlace(TIEDeinterlaceMode mode)
{
    ProcessWholeImage("Deinterlace", ieopDeinterlace, ietUnknown, ie24RGB,
        [mode](TIEBitmap& bitmap) { IEDeinterlace(bitmap, mode); });
}

void TZidarUdProc::ConvertToBW_FloydSteinberg(bool allowAlpha)
{
    ProcessWholeImage("Monochrome", ieopConvertToBW_FloydSteinberg, ietProcessing, ie24RGB,
        [&](TIEBitmap& bitmap) { IEFloydSteinbergBW(bitmap, allowAlpha, OnProgress); });
}

void TZidarUdProc::EdgeDetect_Sobel()
{
    ProcessWholeImage("Edge Detection", ieopEdgeDetect_Sobel, ietProcessing, [&](TIEBitmap& bitmap) {
        const bool staysColored = bitmap.Location() == ieTBitmap;
        IESobel(bitmap, OnProgress);
        IECheckMemory(!staysColored || bitmap.SetPixelFormat(ie24RGB));
    });
}

void TZidarUdProc::EdgeDetect_ShenCastan(double ratio, double smooth, int windowSize, int thinFactor, bool doHysteresis)
{
    ProcessWholeImage("Edge Detection", ieopEdgeDetect_ShenCastan, ietProcessing, ie24RGB, [&](TIEBitmap& bitmap) {
        IEShenCastan(bitmap, bitmap, windowSize, ratio, smooth, thinFactor, doHysteresis, OnProgress);
    });
}

TIEDensityHistogram TZidarUdProc::CalcDensityHistogram(int vertMax, int horzMax)
{
    TIEDensityHistogram histogram;
    AnalyseSelection(IEDensityFormats, [&](const TIEBitmap& bitmap, const TIEArea& area) {
        histogram = IECalcDensityHistogram(bitmap, area, vertMax, horzMax, OnProgress);
    });
    return histogram;
}

int TZidarUdProc::CalcOrientation()
{
    if (!PrepareBitmap({}, true) || !IEDensityFormats.Contains(fIEBitmap->PixelFormat()))
        return 0;
    int orientation = 0;
    AnalyseSelection(
        {}, [&](const TIEBitmap&, const TIEArea&) { orientation = IECalcOrientation(*fIEBitmap, OnProgress); });
    return orientation;
}

double TZidarUdProc::SkewDetection(int resampleWidth, int angleRange, double precision, bool edgeDetect)
{
    double angle = 0;
    AnalyseSelection({ ie1g, ie24RGB }, [&](const TIEBitmap& bitmap, const TIEArea&) {
        angle = IESkewDetection(bitmap, resampleWidth, angleRange, edgeDetect, precision, OnProgress);
    });
    return angle;
}

double TZidarUdProc::SkewDetectionFine(double startingAngle, double resolution, int range, bool highAccuracy)
{
    double angle = startingAngle;
    AnalyseSelection(IEDensityFormats, [&](const TIEBitmap& bitmap, const TIEArea&) {
        angle = IESkewDetectionFine(bitmap, range, highAccuracy, startingAngle, resolution, OnProgress);
    });
    return angle;
}
