// Settings of bitmaps and their processing that hold for the whole process. Programs set them at start, before any
// work. No header includes this one.
#pragma once

#include "imaging/bitmap/Pixels.h"
#include "imaging/bitmap/ResampleFilter.h"
#include "platform/TemporaryFolder.h"

#include <QString>

#include <atomic>

enum TIEShowDebugInfo : uint8_t { diNever, diDesignTime, diUnderDebugger, diAlways };

enum TIEClipboardCopyFormat : uint8_t { iefZidarUd = 1, iefPNG = 2 };
using TIEClipboardCopyFormats = uint8_t; // a set of them

struct TIEGlobalSettings
{
    // Percentages with which red, green and blue count in a gray level.
    int RedToGrayCoef = 21;
    int GreenToGrayCoef = 71;
    int BlueToGrayCoef = 8;
    int RGBToGray(TRGB c) const { return (c.r * RedToGrayCoef + c.g * GreenToGrayCoef + c.b * BlueToGrayCoef) / 100; }

    int DefaultDpiX = 300;
    int DefaultDpiY = 300;
    TResampleFilter DefaultResampleFilter = rfFastLinear;
    int DefaultAlphaThreshold = 128; // where a pixel is either there or not, one with less alpha isn't
    int ThumbnailSize = 250;
    int LayerCurveQuality = 3; // degrees of a shape's curve that one straight segment stands for
    TIEClipboardCopyFormats ClipboardCopyFormats = iefZidarUd | iefPNG; // offered besides the plain bitmap

    int ImageProcMaxThreads = 4;
    int64_t ImageProcThreadsMinSize = 65536; // pixels from which on work is shared among threads
    int ImageProcThreads(int64_t pixels) const; // how many threads work on so many pixels

    int64_t MinFileSize = 268435456; // bytes from which on pixels live in a temporary file
    QString TemporaryFolder = ::TemporaryFolder();

    TIEShowDebugInfo RaisePixelFormatExceptions = diNever;

    // Convert decoded rows from the image's colour profile to the output profile. May change while loads run: each
    // takes it at its start (TIOParams::EnableCMS).
    std::atomic<bool> EnableCMS = false;
    bool UseCMYKProfile = true;

    int ColorReductionAlgorithm = -1; // -1 by the number of colours, 0 neural network, 1 splitting boxes of colours
    int ColorReductionQuality = -1; // 0 to 100; -1 by the image's size
};

TIEGlobalSettings& IEGlobalSettings();
