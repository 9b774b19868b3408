// XMP packets as JPEG files carry them: in a marker of the EXIF block's type, behind an identifier.
#pragma once

#include <QByteArray>
#include <QStringList>

class TIOParams;

bool IEIsXMPData(QByteArrayView markerData);
QByteArrayView IEGetXMPPayload(QByteArrayView markerData); // the packet; empty when the data is something else
bool IEReadXMPFromBuffer(QByteArrayView markerData, TIOParams& params); // false: not XMP, nothing changed
QByteArray IEBuildXMPBlock(const TIOParams& params); // empty without a packet
QByteArray IEBuildXMPBlock(const QByteArray& packet);

// The packet, for files without a place for IPTC fields and comments: it tells those too, where it doesn't already.
QByteArray IEXMPWithTexts(const TIOParams& params);
QByteArray IEXMPWithComment(const TIOParams& params); // for files that have a place for IPTC fields
bool IEHasPlaceInXMP(int dataSet); // of IPTC's record 2
QStringList IETextsInXMP(const QByteArray& packet, int dataSet); // what the packet tells of it
