// The 12 bytes that may stand before JPEG, PCX and TIFF data in a stream, so that several images can follow each other:
// a name of four letters, a zero and the length of the data, 32 bits each, little-endian.
#pragma once

#include <QByteArray>

class QIODevice;

enum TIEStreamHeaderResult : uint8_t { iehNone, iehFound, iehDamaged };

// Takes the data out of the stream, which then stands at what follows it. Without a header the stream isn't moved.
TIEStreamHeaderResult IEReadBehindHeader(QIODevice& stream, int fileType, QByteArray& data);

bool IECanHaveStreamHeader(int fileType);
bool IEWriteStreamHeader(QIODevice& stream, int fileType, qint64 length);
