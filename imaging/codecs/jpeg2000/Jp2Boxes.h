// What a JP2 file holds around its code stream (ITU-T T.800 Annex I).
#pragma once

#include "imaging/bitmap/Progress.h"

#include <QByteArray>
#include <QSize>

class QIODevice;
class TIEBufferedReadStream;
class TIOParams;

// Walks through the boxes. Those inside of a box that only holds others follow it.
class TJp2Boxes
{
public:
    explicit TJp2Boxes(TIEBufferedReadStream& input)
        : fInput(input)
    { }
    bool Next(); // the input stands at the box's content then

    QByteArray Type;
    qint64 End = 0;

private:
    TIEBufferedReadStream& fInput;
    qint64 fNext = 0;
};

// Resolution, colour profile, EXIF data and XMP, from the start of a file.
void IEReadJp2Metadata(QIODevice& stream, TIOParams& params);

// What stands around the code stream of a picture of 1 or 3 components, with all that the reader above takes. Metadata
// come behind it: some programs look for the code stream near the start.
class TJp2Writer
{
public:
    TJp2Writer(QIODevice& stream, QSize size, int components, const TIOParams& params, const TProgressRec& progress);
    void Finish(); // at the end of the code stream

private:
    QIODevice& fStream;
    const TProgressRec& fProgress;
    QByteArray fBehind;
    qint64 fCodeStream = 0; // the place of its box
    bool fIsLong = false; // and needs 64 bits for its length
};
