// The metadata blocks of a JPEG file and the fields of the parameter record.
#pragma once

#include <QByteArray>

class TIOParams;

// The EXIF data of the record as a segment, empty when it has none. The thumbnail is left out where it would make the
// block too large; false when even that doesn't help.
bool IEJpegBuildEXIF(TIOParams& params, QByteArray& block);

// Brings the marker list in step with the record before it is written. False when a block is larger than a segment.
bool IEJpegUpdateMarkers(TIOParams& params);
