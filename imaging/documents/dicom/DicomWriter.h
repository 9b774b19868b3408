// Writes DICOM files (PS3.10): the record's tags, then the frames, in the transfer syntax that the tags name.
#pragma once

#include "imaging/bitmap/Pixels.h"
#include "imaging/bitmap/Progress.h"
#include "imaging/io/registry/ParamTypes.h"

#include <memory>

class TIEBitmap;
class TIEDicomTags;
class TIOParams;

// The stream must be able to seek, and outlive the context.
struct TIEDicomWriteContext
{
    QIODevice& Stream;
    TProgressRec Progress;
    int ImagesCount = 0;
    int AddedImages = 0;
    TIEDicomCompression Compression = iedcUncompressed;
    int JPEGQuality = 0;
    double J2000Rate = 0;
    int64_t ImageTagLengthPos = 0;
    int64_t FrameIndexPos = 0; // the first entry of the offset table
    int64_t FirstImagePos = 0;

    bool IsCompressed() const { return Compression > iedcUncompressed_BE; }
    bool LittleEndian() const { return Compression != iedcUncompressed_BE; }
};

// With `prepareTags` the record's tags are made to describe its size and depth first. What can't be written raises
// EIEException before a byte is.
std::unique_ptr<TIEDicomWriteContext> IEDicomWriterCreate(
    QIODevice& stream, TIOParams& params, int imagesCount, bool prepareTags, const TProgressRec& progress);
// `encodedStream`, where given, holds the frame as it is to be stored.
void IEDicomWriterAddImage(TIEDicomWriteContext& context, const TIEBitmap& bitmap, QIODevice* encodedStream = nullptr);
void IEDicomWriterClose(std::unique_ptr<TIEDicomWriteContext> context);

TIEPixelFormats IEDicomPixelsToWrite(TIEDicomCompression compression);

// Copies a file with other tags (nullptr: its own). Its pixel data stays byte for byte, and with it the tags that say
// how to read it.
[[nodiscard]] bool IEDicomInjectTags(
    QIODevice& source, const TIEDicomTags* tags, QIODevice& dest, const TProgressRec& progress = {});
