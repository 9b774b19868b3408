// What a DICOM data set says of a picture's measures and of its place in the patient follows the picture.
#pragma once

class TIEDicomTags;
struct TIEPictureChange;

// `all` are those of the whole file, which may tell how the picture lay where `tags` don't.
void IEMakeDicomTagsTrue(TIEDicomTags& tags, const TIEPictureChange& change, const TIEDicomTags& all);
