// How much two images differ.
#pragma once

#include <QRect>

class TIEBitmap;

enum TIECompareMethod : uint8_t { iecwGrayScale, iecwColorMetric };

struct TIECompareOptions
{
    TIEBitmap* DiffBitmap = nullptr; // receives each pixel's difference as a level; 255 where none was taken
    bool CheckAlpha = false; // what is transparent counts as white
    double Coverage = 1; // the share of rows or columns that is looked at
    TIECompareMethod Method = iecwGrayScale;
};

// From 0 to 1 for equal ones, over the top left part that both have. For any formats.
[[nodiscard]] double IECompareBitmaps(const TIEBitmap& first, const QRect& firstRect, const TIEBitmap& second,
    const QRect& secondRect, const TIECompareOptions& options);
[[nodiscard]] double IECompareImages(const TIEBitmap& first, const TIEBitmap& second, const TIECompareOptions& options);
[[nodiscard]] double IECompareImageRects(const TIEBitmap& first, const QRect& firstRect, const TIEBitmap& second,
    const QRect& secondRect, TIECompareOptions options); // never with alpha

// Colours, also more bits than are shown, and transparency. The pixel formats may differ.
[[nodiscard]] bool IEIsSamePicture(const TIEBitmap& first, const TIEBitmap& second);

// The lowest and the highest value among the three channels.
struct TIEImageEquality
{
    struct TRange
    {
        double Min = 1e9, Max = 0;
    };
    TRange PSNR; // peak signal to noise ratio in dB; 0 without any error
    TRange MSE, RMSE; // mean squared error, and its root
    TRange PAE, MAE; // peak and mean absolute error
    bool Equal = false;
};

// For images of one size in ie24RGB or ie32RGB; others are unequal and get no figures.
[[nodiscard]] TIEImageEquality IEComputeImageEquality(const TIEBitmap& first, const TIEBitmap& second);
