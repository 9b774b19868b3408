// A DICOM file says much of all its frames together, and some of each: its place in the patient, its time. The frames
// of a list share all of that, so each has a record with all tags.
#pragma once

#include <vector>

class TIEDicomTags;
class TIEMultiBitmap;
class TIOMultiParams;

// What is said of each frame moves with it, before the frames get new numbers. Of a new one nothing is said.
void IEMoveDicomFrames(TIOMultiParams& records, const std::vector<int>& frames);

// What is still true of these frames, of the tags that were read with them.
TIEDicomTags IETrueDicomTags(const TIEDicomTags& read, const TIEMultiBitmap& list, const std::vector<int>& frames);
