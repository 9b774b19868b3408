// Moves and exchanges whole colour channels.
#pragma once

#include "imaging/processing/pixels/Area.h"

#include <QStringView>

// For ie24RGB and ie48RGB. What the channel uncovers gets the low bits of `fillValue`, or with a negative one the
// channel's edge.
void IEShiftChannel(TIEBitmap& bitmap, int offsetX, int offsetY, TIEChannel channel, int fillValue,
    const TIEProgressEvent& onProgress = {});

// For ie24RGB, ie32RGB and ie48RGB. Three of the letters B, G, R and 0 say where the new blue, green and red come
// from: "BGR" changes nothing, and neither does a text that isn't such an order.
void IEReorderChannels(TIEBitmap& bitmap, QStringView order, const TIEProgressEvent& onProgress = {});
