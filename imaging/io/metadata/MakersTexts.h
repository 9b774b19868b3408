// What cameras with a list of known faces or of places write into their maker notes.
#pragma once

#include <QRectF>
#include <QSize>

#include <vector>

class TIOParams;

void IEForgetMakersPeople(TIOParams& params); // whom the camera has recognised
std::vector<QRectF> IEMakersFaces(const TIOParams& params, QSize size); // where they are in a picture of that size
void IEForgetMakersPlace(TIOParams& params); // the names of where it was
