// A sheet of paper covered with random pencil strokes.
#pragma once

#include "imaging/processing/pixels/Plane.h"

#include <QPoint>
#include <QSize>

struct TIEStrokes
{
    double Length, Thickness, Alpha;
    bool Antialiased;
    double Coverage; // how often the strokes cover the sheet, each counting with its alpha
    double Angle, Spread; // radians: half of the strokes lie at the angle, the others half the spread to either side
};

class TIEHatching
{
public:
    // A sheet larger than a square of this side repeats one, around whose edges the strokes continue.
    static constexpr int TileSide = 1024;

    static bool IsTiled(QSize sheet) { return int64_t(sheet.width()) * sheet.height() > TileSide * TileSide; }
    static size_t BytesFor(QSize sheet);

    TIEHatching() = default;
    TIEHatching(QSize sheet, const TIEStrokes& strokes, uint32_t seed);

    // Where a pixel of the sheet is found in Paper(), for every hatching of that size.
    static size_t PlaceOf(QSize sheet, int x, int y)
    {
        return IsTiled(sheet) ? PlaceInTile(x, y) : size_t(y) * size_t(sheet.width()) + size_t(x);
    }
    const uint8_t* Paper() const { return fPaper[0]; } // 255 is blank

    static size_t PlaceInTile(int x, int y)
    {
        return size_t((y & (TileSide - 1)) * TileRowLength + (x & (TileSide - 1)));
    }

private:
    static constexpr int TileRowLength =
        TileSide + 64; // rows a power of two apart would fight for the same cache lines

    TIEPlane<uint8_t> fPaper;
};
