// What a PNG file holds besides its picture: EXIF, XMP, colour profile and texts.
#pragma once

class QIODevice;
class TIEGenericPngW;
class TIOParams;

// Of the PNG data at the stream's position, which stays.
void IEReadPNGMetaChunks(QIODevice& stream, TIOParams& params);

// `colors` are those of the pixels, as profiles name them.
void IEWritePNGMetadata(TIEGenericPngW& png, TIOParams& params, QByteArrayView colors);
