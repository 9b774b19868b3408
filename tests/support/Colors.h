#pragma once

#include "imaging/bitmap/Pixels.h"

constexpr TColor Red = 0x0000FF, Green = 0x00FF00, Blue = 0xFF0000;
