// Replaces segments of a JPEG file. Some segments know the places of data far behind them: the further images of a
// multi-picture file (CIPA DC-007), the previews of makers. These offsets follow their data.
#pragma once

#include "imaging/codecs/jpeg/JpegLayout.h"

struct TJpegChange
{
    qsizetype Begin; // of the bytes that go
    qsizetype End;
    QByteArray Bytes; // that come
};

// The changes don't overlap.
QByteArray IESpliceJpeg(const TJpegLayout& file, std::vector<TJpegChange> changes);
