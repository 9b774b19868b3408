// Where the segments of a JPEG file in memory lie (ITU-T T.81, annex B).
#pragma once

#include <QByteArray>

#include <vector>

struct TJpegSegment
{
    uint8_t Marker;
    qsizetype Begin; // of the marker
    qsizetype End;

    qsizetype DataBegin() const { return Begin + 4; }
};

bool IEJpegMarkerHasLength(uint8_t marker);
QByteArray IEMakeJpegSegment(uint8_t marker, QByteArrayView data);

class TJpegLayout
{
public:
    explicit TJpegLayout(QByteArrayView bytes); // which must outlive the layout

    QByteArrayView Bytes() const { return fBytes; }
    // It doesn't begin as an image, has a stray marker, or ends before its compressed data.
    bool IsDamaged() const { return fDamaged || !fInScan; }
    const std::vector<TJpegSegment>& Head() const { return fHead; } // what stands before the compressed data
    qsizetype ImageEnd() const { return fImageEnd; } // other images and the data of makers may follow
    QByteArrayView Data(const TJpegSegment& segment) const
    {
        return fBytes.sliced(segment.DataBegin(), segment.End - segment.DataBegin());
    }
    std::vector<TJpegSegment> Find(uint8_t marker, QByteArrayView start) const; // those whose data begins so

private:
    bool ParseSegment(qsizetype& at);

    QByteArrayView fBytes;
    std::vector<TJpegSegment> fHead;
    qsizetype fImageEnd;
    bool fInScan = false;
    bool fDamaged = false;
};
