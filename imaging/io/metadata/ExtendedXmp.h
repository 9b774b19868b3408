// XMP packets of more than a segment holds ("extended XMP" of the standard on storing XMP in files). The usual segment
// then names a digest, and further segments with that digest carry the rest.
#pragma once

#include <QByteArray>

#include <functional>

class TIEMarkerList;
class TIOParams;

bool IEJpegIsXMP(QByteArrayView markerData); // a packet, or a piece of one

// The record's packet in place of the list's.
void IEJpegPutXMP(TIEMarkerList& markers, const TIOParams& params);
// Changes what further segments carry, also where another program has divided a packet in its own way or left an older
// one behind. False: nothing.
bool IEJpegEditFurtherXMP(
    TIEMarkerList& markers, TIOParams& params, const std::function<QByteArray(const QByteArray&)>& edit);
// Where this library has divided the record's packet, it is whole again.
void IEJpegTakeExtendedXMP(const TIEMarkerList& markers, TIOParams& params);
