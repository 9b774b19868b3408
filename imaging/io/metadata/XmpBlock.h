// XMP packets as JPEG files carry them: in a marker of the EXIF block's type, behind an identifier.
#pragma once

#include <QByteArray>

class TIOParams;

bool IEIsXMPData(QByteArrayView markerData);
QByteArrayView IEGetXMPPayload(QByteArrayView markerData); // the packet; empty when the data is something else
bool IEReadXMPFromBuffer(QByteArrayView markerData, TIOParams& params); // false: not XMP, nothing changed
QByteArray IEBuildXMPBlock(const TIOParams& params); // empty without a packet
QByteArray IEBuildXMPBlock(const QByteArray& packet);
