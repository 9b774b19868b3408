// Draws one image into another as a flat card in perspective, by nearest pixels.
#pragma once

#include <cstdint>

class TIEBitmap;

// Where the source's top left, top right, bottom right and bottom left corners go.
struct TIEQuadCoords
{
    int x0 = 0, y0 = 0, x1 = 0, y1 = 0, x2 = 0, y2 = 0, x3 = 0, y3 = 0;
    bool operator==(const TIEQuadCoords&) const = default;
};

// Both images are ie24RGB. With `mergeAlpha` the card is blended in; without, its pixels and alpha replace those of
// `dest`. Where neither alpha bound is negative, it fades out downwards between the two.
void IEPerspectiveDraw(const TIEBitmap& source, TIEBitmap& dest, const TIEQuadCoords& quad, int alphaMin, int alphaMax,
    bool mergeAlpha, int transparency = 255);

// A card in space. It is shifted from the axes, turned about the vertical one and then the horizontal one (degrees),
// and seen from `Depth` pixels away.
struct TIECardPose
{
    int CenterDestX = 0, CenterDestY = 0;
    int Width = 0, Height = 0;
    int TranslateX = 0, TranslateY = 0;
    double Depth = 1000;
    double RotateX = 0, RotateY = 0;
};

enum TIEProjectMode : uint8_t { iepmCompute, iepmDraw, iepmComputeAndDraw }; // what is done about `quad`

// Where neither specular bound is negative, the card's reflection hangs under it. `dest` becomes ie24RGB.
void IEProjectDraw(const TIEBitmap& source, TIEBitmap& dest, const TIECardPose& pose, int specularAlphaMin,
    int specularAlphaMax, TIEQuadCoords& quad, TIEProjectMode mode, bool mergeAlpha, int transparency = 255);
