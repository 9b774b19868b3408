// For formats whose libraries hand over whole blocks of metadata and a finished picture: WebP, HEIF and their like.
#pragma once

#include <QByteArray>
#include <QSize>

class TIEBitmap;
class TIOParams;

struct TIEMetadataBlocks
{
    QByteArray EXIF; // TIFF structured, with or without the "Exif" header
    QByteArray XMP;
    QByteArray ICC;

    bool IsEmpty() const { return EXIF.isEmpty() && XMP.isEmpty() && ICC.isEmpty(); }
};

void IETakeMetadata(const TIEMetadataBlocks& blocks, TIOParams& params);
// `colors` are those of the pixels written, as profiles name them: "RGB ", "GRAY", "CMYK", "Lab ".
TIEMetadataBlocks IEMetadataToWrite(TIOParams& params, QByteArrayView colors = "RGB ");
// Empty when the pixels were converted by the record's profile, or became another kind of colours, which it would
// spoil.
QByteArray IEProfileToWrite(TIOParams& params, QByteArrayView colors);

bool IEWillTurnSideways(const TIOParams& params); // when the picture is read
// The size to decode a picture to: its own, or smaller when the record asks for a scaled load.
QSize IESizeToLoad(const TIOParams& params, QSize size);

// Where colours are managed they go to the output profile, and the record's own counts as applied; else the picture
// takes its own along.
void IEFinishColors(TIEBitmap& bitmap, TIOParams& params);
void IEExpectFinishedColors(TIOParams& params); // in a record that was read without the picture
// What every reader does last. A picture without transparency needs no room for it. Its colours are finished, it
// is turned upright when the record wants that, and its size goes into the record.
void IEFinishPicture(TIEBitmap& bitmap, TIOParams& params);
// By the orientation that the record states, which is 1 from then on.
void IETurnUpright(TIEBitmap& bitmap, TIOParams& params);
