// Icon and cursor files. Each holds the same picture in several sizes: ICO_ImageIndex or CUR_ImageIndex selects one.
// Follows the ICONDIR and ICONDIRENTRY structures of Microsoft's "Icons in Win32".
//
// The readers give what the bitmap and PNG readers would, and transparency as the bitmap's alpha plane.
#pragma once

#include "imaging/io/registry/CodecSlots.h"

#include <span>

void ReadICOStream(
    QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly = false);
void ReadCURStream(
    QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly = false);

// One image in all the sizes of ICO_Sizes (up to the first that is empty; none: its own, but no more than 256 x 256)
// and depths of ICO_BitCount.
void WriteICOStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress);

// Several images as they are, each with the depth and format of its record.
struct TIEIconImage
{
    const TIEBitmap* Bitmap = nullptr;
    TIOParams* Params = nullptr;
};
void WriteICOImagesStream(QIODevice& stream, std::span<const TIEIconImage> images, TProgressRec& progress);
std::unique_ptr<TIEFrameWriter> IEMakeICOFrameWriter(QIODevice& stream, const TIEFramesToWrite& frames); // the first 32

bool IsICOStream(QIODevice& stream);
bool IsCURStream(QIODevice& stream);

int IEICOGetImageCount(QIODevice& stream);
int IECURFindEntry(QIODevice& stream); // the number of images, or -1 if it is no cursor
