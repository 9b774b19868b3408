// The image resources that APP13 segments hold one after the other.
#pragma once

#include <QByteArray>

// Everything but the IPTC records and the checksum over them.
QByteArray IEWithoutIPTCResources(QByteArrayView resources);
