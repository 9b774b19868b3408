// The d attribute of a path: SVG 1.1, section 8.3.
#pragma once

#include "imaging/layers/PolylineLayer.h"

// Raises EIEException for faulty data and for more than twice MaxPointCount points.
TIEDPointsList IESVGReadPathData(QStringView data);
