// The metadata blocks of a JPEG file and the fields of the parameter record.
#pragma once

class TIOParams;

bool IEJpegReadIPTC(TIOParams& params); // from the image resources in its marker list; false when there are none

// Brings the marker list in step with the record before it is written. False when a block is larger than a segment.
bool IEJpegUpdateMarkers(TIOParams& params);
