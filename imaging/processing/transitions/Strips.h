// Regions of many small pieces: bars, shreds, speckles, blinds and grids.
#pragma once

#include "imaging/processing/transitions/ComplexRegion.h"

// Where the strips of one direction grow from. Near is the left or the top, far the right or the bottom.
enum class TBarMode : uint8_t { None, Far, Near, Both, NearThenFar, FarThenNear };
enum class TShredMode : uint8_t { None, Far, Near, Middle, Sides };

TComplexRegion CreateBarRegion(const TEffectFrame& frame, TBarMode xMode, TBarMode yMode);
TComplexRegion CreateMeetingBarsRegion(const TEffectFrame& frame); // where the bars from two opposite corners overlap
TComplexRegion CreateShredRegion(const TEffectFrame& frame, TShredMode xMode, TShredMode yMode);
TComplexRegion CreateSpeckleRegion(const TEffectFrame& frame, TDirection direction, TEdge edge);

TComplexRegion CreateBlindRegion(const TEffectFrame& frame, TDirection direction);
TComplexRegion CreateUnevenBlindRegion(const TEffectFrame& frame, TDirection direction, TEdge edge);
TComplexRegion CreateLatticeRegion(const TEffectFrame& frame, TDirection direction, TEdge edge);

TComplexRegion CreateRandomSquaresRegion(const TEffectFrame& frame);
TComplexRegion CreateRandomBarsRegion(const TEffectFrame& frame, TDirection direction); // single rows or columns

// One growing shape in each cell of a grid.
TComplexRegion CreateSquareGridRegion(const TEffectFrame& frame);
TComplexRegion CreateCircleGridRegion(const TEffectFrame& frame);
TComplexRegion CreateDiamondGridRegion(const TEffectFrame& frame);
TComplexRegion CreateTriangleGridRegion(const TEffectFrame& frame);
