#pragma once

#include "imaging/documents/svg/SvgElements.h"

class QPainter;

// Draws a drawable element. Raises EIEException for one that can't be read.
void IESVGRenderTag(const TIESVGElement& element, QPainter& painter);

bool IESVGIsWithinReach(const QRectF& pixels); // what lies farther out comes from a damaged file
