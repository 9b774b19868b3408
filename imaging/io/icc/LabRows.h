// Rows between sRGB and CIE L*a*b* with the D65 white, by tables.
#pragma once

#include "imaging/bitmap/Pixels.h"

void IERGBRowToCIELab(const TRGB* input, TCIELab* output, int count);
void IECIELabRowToRGB(const TCIELab* input, TRGB* output, int count);
