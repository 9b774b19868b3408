#pragma once

#include "imaging/documents/svg/SvgElements.h"

// The layer for a drawable element; none when there is nothing to it. Raises EIEException for one that can't be read.
std::unique_ptr<TIELayer> IESVGTagToLayer(const TIESVGElement& element);
