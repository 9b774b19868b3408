// Converts the rows of bitmaps between BGR and CMYK or Lab as the codecs do, whose room fulfils it
// (io/metadata/RowColors.cpp).
#pragma once

#include "imaging/bitmap/Pixels.h"

void IEConvertRowColors(
    const void* input, TIECMSColorSpace inputSpace, void* output, TIECMSColorSpace outputSpace, int width);
