// Takes pages out of TIFF files. The images aren't decoded, and a file of any size will do. The count of pages
// then; 0, and the file as it was, after a failure.
#pragma once

#include "imaging/bitmap/Progress.h"

#include <span>

int IEDeleteTIFFPageFile(const QString& fileName, int index, const TProgressRec& progress = {});
// Indexes that no page has don't matter. The last page stays: a file without any would be none.
int IEDeleteTIFFPages(const QString& fileName, std::span<const int> pages, const TProgressRec& progress = {});
// Of the file that begins at the stream's position.
int IEDeleteTIFFPage(QIODevice& stream, int index, const TProgressRec& progress = {});
int IEDeleteTIFFPages(QIODevice& stream, std::span<const int> pages, const TProgressRec& progress = {});
