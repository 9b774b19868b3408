// Makes tags fit the file that they are written into.
#pragma once

class TIEDicomTags;
class TIOParams;

void IESetDicomMetaTags(TIEDicomTags& tags); // the length and the version of group 0002
// Raises EIEException, and changes nothing, for an image that can't be written.
void IEPrepareDicomTags(TIOParams& params, int imagesCount);
