// Loads an image file as any program does, and says in one line what came out.
#pragma once

#include "imaging/bitmap/Pixels.h"

#include <QString>

class TIEBitmap;

struct TImageProbe
{
    QString Path;
    bool Ok = false;
    int FileType = 0;
    int Width = 0;
    int Height = 0;
    int Frames = 0;
    QString PixelFormat = "-"; // "ie24RGB"
    QString Grid = "-";
    QString Error;

    QString Line() const; // separated by tabs, the error last if there is one
};

TImageProbe ProbeImage(const QString& path, bool paramsOnly = false);

// The mean colour of each cell of a 4 x 4 grid over the image laid on white: row by row, six hexadecimal digits each.
QString MeanColorGrid(const TIEBitmap& bitmap);
