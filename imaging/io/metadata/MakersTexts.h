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
void IETakeMakersPeople(TIOParams& params, const TIOParams& source); // of the same photo

void IEForgetMakersPlace(TIOParams& params); // the names of where it was
