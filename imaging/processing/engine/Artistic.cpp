// Operations that turn a picture into something else on purpose.
#include "imaging/processing/engine/Proc.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/artistic/Cartoon.h"
#include "imaging/processing/artistic/PencilSketch.h"
#include "imaging/processing/artistic/Pixelize.h"
#include "imaging/processing/artistic/RandomPixels.h"
#include "imaging/processing/artistic/SymmetricNearest.h"
#include "imaging/processing/distort/Swirl.h"
#include "imaging/processing/distort/Warper.h"
#include "imaging/processing/filters/MotionBlur.h"

#include <cmath>

void TZidarUdProc::MotionBlur(double angle, int radius, int sigma)
{
    ProcessRegion("Motion Blur", ieopMotionBlur, { ie8g, ie24RGB },
        [&](TIEBitmap& bitmap) { IEMotionBlur(bitmap, angle, radius, sigma, OnProgress); });
}

void TZidarUdProc::Random(double mean, double stdDev)
{
    ProcessSelection("Randomize", ieopRandom, { ie1g, ie8g, ie24RGB, ie32RGB },
        [&](TIEBitmap& bitmap, const TIEArea& area) { IERandomPixels(bitmap, area, mean, stdDev); });
}

void TZidarUdProc::SymmetricNearestNeighbour(int radius)
{
    ProcessRegion("Smoothing", ieopSymmetricNearestNeighbour, ie24RGB,
        [&](TIEBitmap& bitmap) { IESymmetricNearestNeighbour(bitmap, radius, OnProgress); });
}

void TZidarUdProc::Cartoonify(
    int radius, int removeNoiseSize, int thresholdWinSize, int thresholdOffset, int contrastLevel)
{
    const TIECartoonStyle style = { radius, removeNoiseSize, thresholdWinSize, thresholdOffset, contrastLevel };
    ProcessWholeImage("Cartoonify", ieopCartoonify, ietProcessing, ie24RGB,
        [&](TIEBitmap& bitmap) { IECartoonify(bitmap, style, OnProgress); });
}

void TZidarUdProc::Cartoonify(TColor lineColor, bool overlay, int radius, int removeNoiseSize, int thresholdWinSize,
    int thresholdOffset, int contrastLevel)
{
    const TIECartoonStyle style = { radius, removeNoiseSize, thresholdWinSize, thresholdOffset, contrastLevel };
    ProcessWholeImage("Cartoonify", ieopCartoonify, ietProcessing, ie24RGB,
        [&](TIEBitmap& bitmap) { IECartoonifyLines(bitmap, lineColor, overlay, style, OnProgress); });
}

void TZidarUdProc::PencilSketch(const TIEPencilStyle& style)
{
    ProcessRegion("Pencil Sketch", ieopPencilSketch, ie24RGB,
        [&](TIEBitmap& bitmap) { IEPencilSketch(bitmap, style, OnProgress); });
}

void TZidarUdProc::Pixelize(double amount, bool amountIsPercentage)
{
    const auto pixelize = [&](TIEBitmap& bitmap, const TIEProcArea& area) {
        const double size = amountIsPercentage ? amount * (bitmap.Width() + bitmap.Height()) / 2 : amount;
        IEPixelize(bitmap, area.Mask, IETrunc(std::ceil(size)), area, OnProgress);
    };
    if (amount > 0)
        ProcessSelection("Pixelize", ieopPixelize, ie24RGB, pixelize, false);
}

void TZidarUdProc::Swirl(double twists)
{
    const auto swirl = [&](TIEBitmap& bitmap, const TIEArea& area) {
        const float halfWidth = float(area.Width()) / 2, halfHeight = float(area.Height()) / 2;
        if (!area.IsEmpty())
            IESwirl(bitmap, float(area.x1) + halfWidth, float(area.y1) + halfHeight, std::min(halfWidth, halfHeight),
                float(twists), OnProgress);
    };
    ProcessSelection("Swirl", ieopSwirl, ie24RGB, swirl, false);
}

void TZidarUdProc::Swirl(int centerX, int centerY, int radius, double twists)
{
    ProcessWholeImage("Swirl", ieopSwirl, ietProcessing, ie24RGB, [&](TIEBitmap& bitmap) {
        IESwirl(bitmap, float(centerX), float(centerY), float(radius), float(twists), OnProgress);
    });
}

void TZidarUdProc::Warp(QPoint origin, QPoint dest, int brushSize)
{
    ProcessRegion(
        "Warp", ieopWarp, { ie24RGB, ie32RGB }, [&](TIEBitmap& bitmap) { IEWarp(bitmap, origin, dest, brushSize); });
}

void TZidarUdProc::Warp(QPoint origin, int warpX, int warpY, int brushSize)
{
    Warp(origin, origin + QPoint(warpX, warpY), brushSize);
}
