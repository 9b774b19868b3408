// What the hub does for single formats before and after their codecs.
#pragma once

#include "imaging/bitmap/Pixels.h"

class TIEBitmap;
class TIOParams;
class TZidarUdIO;

struct TIEFormatRules
{
    int FileType;
    TIEPixelFormats Accepted; // what the writer takes; other images are written in another format
    bool OptimizeAlpha = false; // an alpha plane without transparency needn't be written
    void (*BeforeLoad)(TZidarUdIO& io, TIOParams& params) = nullptr;
    void (*AfterLoad)(TZidarUdIO& io, TIOParams& params, TIEBitmap& bitmap) = nullptr;
    void (*BeforeSave)(TIOParams& params, const TIEBitmap& bitmap) = nullptr;
};

const TIEFormatRules& IEFormatRulesOf(int fileType);
TIEPixelFormats IEFormatsToWrite(int fileType, const TIOParams& params, const TIEBitmap& bitmap);
