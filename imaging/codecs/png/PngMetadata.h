// What a PNG file holds besides its picture: EXIF, XMP, colour profile and texts.
#pragma once

class QIODevice;
class QString;
class TIEGenericPngW;
class TIOParams;

// Of the PNG data at the stream's position, which stays.
void IEReadPNGMetaChunks(QIODevice& stream, TIOParams& params);

bool IEIsPNGRawMetadata(const QString& key); // of a text that holds a whole block of EXIF data or XMP

// `colors` are those of the pixels, as profiles name them.
void IEWritePNGMetadata(TIEGenericPngW& png, TIOParams& params, QByteArrayView colors);
