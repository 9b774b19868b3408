// The colour profile of a JPEG image, spread over the markers of the parameter record.
#pragma once

class TIOParams;

void IEJpegReadICCProfile(TIOParams& params); // from the marker list into the input profile
void IEJpegAddICCMarkers(TIOParams& params); // the other way round, replacing the old ones
