// Regions of one or a few shapes: curves, polygons, sweeps and shapes that turn while they grow.
#pragma once

#include "imaging/processing/transitions/ComplexRegion.h"

enum class TTurn : uint8_t { Clockwise, Anticlockwise };
enum class TGrowth : uint8_t { Outward, Inward };

TComplexRegion CreateCurveRegion(const TEffectFrame& frame, TDirection direction, TEdge edge);
TComplexRegion CreateCornerCurveRegion(const TEffectFrame& frame, TEdge xEdge, TEdge yEdge);
TComplexRegion CreateEllipseRegion(const TEffectFrame& frame, TGrowth growth);
TComplexRegion CreateClosingBoxRegion(const TEffectFrame& frame);

TComplexRegion CreateDiagonalRegion(const TEffectFrame& frame, TEdge xEdge, TEdge yEdge);
TComplexRegion CreateWedgeRegion(const TEffectFrame& frame, TDirection direction, TEdge edge);
TComplexRegion CreateBowTieRegion(const TEffectFrame& frame, TDirection direction);
TComplexRegion CreateCrossRegion(const TEffectFrame& frame, TGrowth growth);
TComplexRegion CreateDiamondRegion(const TEffectFrame& frame, TGrowth growth);
TComplexRegion CreateDiamondRingRegion(const TEffectFrame& frame);
TComplexRegion CreateZigzagRegion(const TEffectFrame& frame, TDirection direction);

TComplexRegion CreateCornerSweepRegion(const TEffectFrame& frame, TTurn turn);
TComplexRegion CreateStarburstRegion(const TEffectFrame& frame, TTurn turn);
TComplexRegion CreatePieRegion(const TEffectFrame& frame, TTurn turn);

// The seed decides which way these turn.
TComplexRegion CreateTurningBoxRegion(const TEffectFrame& frame);
TComplexRegion CreateTurningStarRegion(const TEffectFrame& frame);
TComplexRegion CreateSpiralBoxRegion(const TEffectFrame& frame);
