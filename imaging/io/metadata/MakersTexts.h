// What cameras with a list of known faces or of places write into their maker notes.
#pragma once

#include <QRectF>
#include <QSize>

#include <functional>
#include <vector>

class TIOParams;

std::vector<QRectF> IEMakersFaces(const TIOParams& params, QSize size); // in a picture of that size
// Of those whom the camera has recognised.
void IEForgetMakersFaces(TIOParams& params, QSize size, const std::function<bool(const QRectF& face)>& goes);
void IEForgetMakersPeople(TIOParams& params); // whose names don't tell where they are
// Those of the same photo before it was saved, unless others have changed them in the saved file since.
void IETakeMakersPeople(TIOParams& params, const TIOParams& before, const TIOParams& saved);

void IEForgetOwner(TIOParams& params); // of the camera, also in EXIF's own field
void IEForgetMakersPlace(TIOParams& params); // the names of where it was
