// Canon CRW files: a tree of heaps (Camera Image File Format), whose records are the metadata and the pictures.
#pragma once

class QIODevice;
class TIEBitmap;
class TIOParams;

// Both begin at the start of the stream and change nothing when it holds something else.
void ReadCRWMetadata(QIODevice& stream, TIOParams& params); // the smallest embedded JPEG becomes the EXIF thumbnail
void ExtractJpegFromCRW(TIEBitmap& bitmap, QIODevice& stream); // the largest one
