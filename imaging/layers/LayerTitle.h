#pragma once

#include "imaging/layers/Layer.h"

// What a layer is called where it has no name of its own. `index` is its place, the lowest being 0.
QString IELayerTitle(const TIELayer& layer, int index);
