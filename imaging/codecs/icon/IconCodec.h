// Icon and cursor files. Each holds the same picture in several sizes: ICO_ImageIndex or CUR_ImageIndex selects one.
//
// The readers give what the bitmap and PNG readers would, and transparency as the bitmap's alpha plane.
#pragma once

#include "imaging/bitmap/Progress.h"

class TIEBitmap;
class TIOParams;

void ReadICOStream(
    QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly = false);
void ReadCURStream(
    QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly = false);

bool IsICOStream(QIODevice& stream);
bool IsCURStream(QIODevice& stream);

int IEICOGetImageCount(QIODevice& stream);
int IECURFindEntry(QIODevice& stream); // the number of images, or -1 if it is no cursor
