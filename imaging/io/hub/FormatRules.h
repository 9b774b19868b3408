// What becomes of an image before a codec writes it.
#pragma once

#include "imaging/bitmap/Pixels.h"
#include "imaging/bitmap/Progress.h"

class TIEBitmap;
class TIOParams;

TIEPixelFormats IEFormatsToWrite(int fileType, const TIOParams& params, const TIEBitmap& bitmap);
bool IEAbortUnreadable(int fileType, const TProgressRec& progress); // for a type without a reader, or none

// The type that a name asks for: what it can't be saved as counts too, so that no file says one thing and is another.
// Where the name tells none, a file that has it keeps its own: for that it must be a whole path.
int IEFileTypeToSave(const QString& fileName);
void IETakeVariantFromName(const QString& fileName, TIOParams& params); // of formats that share a file type

// The pixel format that the user has chosen for files of one type; ieNull: the image's own.
TIEPixelFormat IEChosenFormat(TIOParams& params, int fileType);
void IESetChosenFormat(TIOParams& params, int fileType, TIEPixelFormat format);

// What a writer gets: the image itself, which keeps its format, or its conversion in `copy`. The record takes the bit
// depth; what else it says is for IETrueRecord. nullptr, and the work aborted, when the format can't hold it.
const TIEBitmap* IEPrepareToWrite(
    TIEBitmap& bitmap, TIEBitmap& copy, int fileType, TIOParams& params, bool mayConvert, const TProgressRec& progress);
