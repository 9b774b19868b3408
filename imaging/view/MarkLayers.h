// The marks of imaging annotations as layers, and back. Kinds without a counterpart give nothing.
#pragma once

#include "imaging/io/annotations/ImagingAnnot.h"

#include <optional>

class TIELayer;

std::unique_ptr<TIELayer> IELayerOfMark(const TIEImagingObject& mark);
std::optional<TIEImagingObject> IEMarkOfLayer(const TIELayer& layer);
