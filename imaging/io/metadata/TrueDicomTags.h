// What a DICOM data set says of a picture's measures and of its place in the patient follows the picture.
#pragma once

class TIEDicomTags;
struct TIEPictureChange;

void IEMakeDicomTagsTrue(TIEDicomTags& tags, const TIEPictureChange& change);
