// Finds the frames in encapsulated pixel data: DICOM PS3.5, A.4.
#pragma once

#include <QByteArray>

#include <vector>

class QIODevice;

class TDicomFragments
{
public:
    // The fragments of a frame, joined; empty when they aren't all there. `position` is that of the pixel data's
    // value. The frames are looked for at the first call only.
    QByteArray ReadFrame(QIODevice& stream, int64_t position, int index, int frameCount);

private:
    bool TakeOffsetTable(QIODevice& stream, int64_t first, const QByteArray& table, int frameCount);
    void CountItems(QIODevice& stream, int64_t first, int frameCount);

    std::vector<int64_t> fOffsets; // of each frame, from the first fragment
    int64_t fTableLength = -1;
};
