// XMP packets of more than a segment holds ("extended XMP" of the standard on storing XMP in files). The usual segment
// then names a digest, and further segments with that digest carry the rest.
#pragma once

class TIEMarkerList;
class TIOParams;

// The record's packet in place of the list's.
void IEJpegPutXMP(TIEMarkerList& markers, const TIOParams& params);
// Where the record has read nothing but the digest, it gets the packet that this stands for.
void IEJpegTakeExtendedXMP(const TIEMarkerList& markers, TIOParams& params);
