// The metadata blocks of a JPEG file and the fields of the parameter record.
#pragma once

#include <QByteArray>

class TIOParams;

// The EXIF data of the record, empty when it has none. False when it is more than a segment holds.
bool IEJpegBuildEXIF(const TIOParams& params, QByteArray& block);

// Brings the marker list in step with the record before it is written. False when a block is larger than a segment.
bool IEJpegUpdateMarkers(TIOParams& params);
