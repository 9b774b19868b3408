// What is known of each shape, and the generators that build the outlines in the unit square.
#pragma once

#include "imaging/drawing/Shapes.h"
#include "imaging/drawing/shapes/Outline.h"

namespace IEShapes {

struct TRequest
{
    TIEShape Shape;
    int Modifier = 0;
    double Kx = 1, Ky = 1; // lengths times these are equal along both axes once the outline fills its rectangle
};

using TGenerator = TIEDPointArray(const TRequest& request);

TGenerator Polygon, Regular, Star, Frame;
TGenerator Sector, RoundRect, CircularFrame, Bubble, Cloud, Heart, DoubleHeart, Crescent, Rainbow;
TGenerator Female, Male, Music, Pin, Drop, Crown, ShoppingTag, Magnifier;
TGenerator Spokes, Picture;

enum TMirror : uint8_t { FlipX = 1, FlipY = 2, Swap = 4 }; // applied in this order

struct TEntry
{
    TIEShape Shape;
    const char* Name;
    double Ratio;
    TGenerator* Generate;
    int Mirrors = 0; // make this variant of the generator's outline
};

const TEntry* Find(TIEShape shape);

} // namespace IEShapes
