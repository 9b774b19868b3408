// The EXIF block: a small TIFF structure that carries the EXIF group of a record inside image files of many formats.
#pragma once

#include <QByteArray>

class QIODevice;
class TIOParams;

inline constexpr QByteArrayView IEExifHeader("Exif\0\0", 6);

// The block that the record was read from with the record's changes, or a new one where there is none.
// With the header it is the content of a JPEG marker: "Exif", two zero bytes, and the block. To stay within
// `maximumSize` the thumbnail is left out, then the maker note, then the largest entries that the record has no field
// for; what is still larger has to be refused by the caller.
QByteArray BuildExifBlock(const TIOParams& params, bool writeHeader, qsizetype maximumSize = PTRDIFF_MAX);

// Replaces the EXIF group, with the thumbnail turned upright. False, and nothing changed, when the header is expected
// and missing, or when there is no directory.
bool IELoadEXIFFromBuffer(const QByteArray& buffer, TIOParams& params, bool hasHeader);
// The same from TIFF structured data that begins at the stream's position, as camera files have it, without the entries
// that describe raw data. The thumbnail is the smaller one of the first two images.
bool IELoadEXIFFromTIFFStream(QIODevice& stream, TIOParams& params, bool readXMP);

// The marker data begins as an EXIF block does.
bool IEIsExifData(QByteArrayView markerData);
// The data of such a marker that has no TIFF header: the block of the marker before goes on in it.
bool IEIsExifContinuation(QByteArrayView markerData);
// Where TIFF structured data begins in a stream, looked for from its position on; -1: nowhere.
int64_t IEFindTIFFHeader(QIODevice& stream);

void IECopyEXIF(const TIOParams& source, TIOParams& dest, bool copyBitmap);
