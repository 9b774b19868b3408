// Named 3 x 3 convolution filters, which programs add to at start.
#pragma once

#include "imaging/processing/filters/GraphFilter.h"

int IEAddFilterPreset(const TGraphFilter& filter, const QString& name); // answers its index
const TGraphFilter& IEGetFilterPreset(int index); // raises std::out_of_range, as does the next
const QString& IEGetFilterPresetName(int index);
int IEFilterPresetsCount();

QString IEUserFilterToText(const TGraphFilter& filter); // value/divisor of all nine, without separators
