// What the hub has to know of single formats.
#pragma once

#include "imaging/bitmap/Pixels.h"

class TIEBitmap;
class TIOParams;

struct TIEFormatRules
{
    int FileType;
    TIEPixelFormats Accepted; // what the writer takes; other images are written in another format
    bool OptimizeAlpha = false; // an alpha plane without transparency needn't be written
    TColor (*Background)(const TIOParams& params) = nullptr; // the colour that a file just read is meant to lie on
};

const TIEFormatRules& IEFormatRulesOf(int fileType);
TIEPixelFormats IEFormatsToWrite(int fileType, const TIOParams& params, const TIEBitmap& bitmap);
