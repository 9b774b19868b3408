// What cameras with a list of known faces or of places write into their maker notes.
#pragma once

#include <QRectF>
#include <QSize>

#include <functional>
#include <optional>
#include <vector>

class TIOParams;

std::vector<QRectF> IEMakersFaces(const TIOParams& params, QSize size); // in a picture of that size
// Of those whom the camera has recognised. Whoever isn't there now isn't named any more.
using TIEFaceMove = std::function<std::optional<QRectF>(const QRectF& face)>;
void IEMoveMakersFaces(TIOParams& params, QSize before, QSize after, const TIEFaceMove& now);
void IEForgetMakersPeople(TIOParams& params); // whose names don't tell where they are
void IETakeMakersPeople(TIOParams& params, const TIOParams& source); // of the same photo

void IEForgetMakersPlace(TIOParams& params); // the names of where it was
