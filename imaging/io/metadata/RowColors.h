// The conversion of decoded rows to the formats of bitmaps, and that between CMYK and RGB pixels.
#pragma once

#include "imaging/bitmap/Pixels.h"

class TIEICC;
class TIOParams;

// Through the colour profile of coated paper where the system has one and UseCMYKProfile is set, else by formula.
TRGB IECMYKToColor(TCMYK color);
TCMYK IEColorToCMYK(TRGB color);
void IERGBRowToCMYK(const TRGB* input, TCMYK* output, int count);

// Weights of 0 to 262144, one for each pixel, move the output's present colour towards the new one.
void IECMYKRowToRGB(const TCMYK* input, TRGB* output, int count, const int* weights = nullptr);

// The initial ConvertColorFunction: by the image's colour profile when colour management is on and
// the profile fits, else by fixed rules. A combination without a rule writes nothing.
void IEDefaultConvertColorFunction(const void* inputScanline, TIECMSColorSpace inputColorSpace, void* outputScanline,
    TIECMSColorSpace outputColorSpace, int imageWidth, TIOParams* ioParams);

// For readers. Inks and Lab colours become sRGB, by the image's colour profile when that is wanted; other numbers stay
// as they are until IEFinishColors.
void IEConvertDecodedRow(const void* row, TIECMSColorSpace space, TRGB* colors, int width, TIOParams& params);
// The one that describes the decoded colours: the image's own, or what the record has for images without. May be null.
TIEICC* IEProfileOfPicture(TIOParams& params);

// What every codec and bitmap converts its rows with. Never null; a program may set its own at start. Rows are
// converted on several threads at once, except with a record whose colour management is on: the transform of a colour
// profile belongs to one thread.
using TIEConvertColorFunction = decltype(&IEDefaultConvertColorFunction);
extern TIEConvertColorFunction ConvertColorFunction;
