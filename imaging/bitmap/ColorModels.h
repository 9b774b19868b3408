// Hue, saturation and lightness or value, and video colours.
#pragma once

#include "imaging/bitmap/Pixels.h"

// All from 0 to 1.
void IEColorToHSL(TRGB color, double& h, double& s, double& l);
void IEHSLToColor(TRGB& color, double h, double s, double l);
TColor IEHSLToTColor(double h, double s, double l);
double IEColorLightness(TRGB color); // 0 to 255

// Hue from 0 to 359, saturation and value from 0 to 99.
void IEColorToHSV(TRGB color, int& h, int& s, int& v);
void IETColorToHSV(TColor color, int& h, int& s, int& v);
void IEHSVToRGB(TRGB& color, int h, int s, int v);

// Hue from 0 to 359, saturation and value from 0 to 255.
void IERGBToHSV8(uint8_t r, uint8_t g, uint8_t b, int& h, int& s, int& v);
void IEHSV8ToRGB(int h, int s, int v, uint8_t& r, uint8_t& g, uint8_t& b); // a hue above 360 changes nothing

// Video levels: black is 16, white 235.
void IEYCbCrToRGB(int y, int cb, int cr, TRGB& color);
