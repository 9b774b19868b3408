// Works on the segments of a JPEG file without touching its compressed image.
#pragma once

#include "imaging/bitmap/Progress.h"

#include <functional>

class TIEMarkerList;
class TIOParams;

// Where the image begins, at most 150 bytes behind the stream's position, or -1, also for the preview in another
// format's file. The position stays.
qint64 IEFindJpegSOI(QIODevice& stream, bool search = true);

// From the stream's position to the end of the image. The position stays.
qint64 IEJpegStreamLength(QIODevice& stream);

// Copy a file from the streams' positions on, with the EXIF or IPTC block of the record in place of its own. Without
// such data in the record the old block is left out. What XMP tells too follows. False, and nothing written, for a
// damaged file and a block larger than a segment.
bool IEJpegReplaceEXIF(QIODevice& input, QIODevice& output, const TIOParams& params, TProgressRec& progress);
// The same with all markers of the record's list, which a file keeps in one place.
bool IEJpegReplaceMarkers(QIODevice& input, QIODevice& output, const TIEMarkerList& markers, TProgressRec& progress);
bool IEJpegReplaceIPTC(QIODevice& input, QIODevice& output, const TIOParams& params, TProgressRec& progress);

using TIEPacketEdit = std::function<QByteArray(const QByteArray& packet)>;
bool IEJpegReplaceXMP(QIODevice& input, QIODevice& output, const TIEPacketEdit& edit, TProgressRec& progress);
