// Colour look-up tables of three dimensions, and their text files (Cube LUT Specification 1.0).
#pragma once

#include "imaging/processing/pixels/Area.h"

#include <QStringList>

#include <vector>

struct TRGBDouble
{
    double R = 0, G = 0, B = 0; // 0 to 1
};

struct TIE3DLutArray
{
    int Size = 0;
    std::vector<TRGBDouble> Colors; // Size cubed; red changes fastest, then green, then blue

    const TRGBDouble& At(int red, int green, int blue) const
    {
        return Colors[size_t((blue * Size + green) * Size + red)];
    }
};

// Both raise EIEException with the reason for what they can't read. Sizes from 2 to 256 are taken.
[[nodiscard]] TIE3DLutArray IEParseCubeLUT(const QStringList& lines);
[[nodiscard]] TIE3DLutArray IELoadCubeLUT(const QString& fileName);

// For ie24RGB and ie32RGB. Interpolates along the diagonal of a cell, or takes the nearest entry. A table that is
// empty or incomplete changes nothing.
void IEApplyCubeLUT(TIEBitmap& bitmap, const TIEArea& area, const TIE3DLutArray& lut, bool interpolate,
    const TIEProgressEvent& onProgress = {});
