// How many frames or pages a file has.
#pragma once

#include <QString>

class QIODevice;

// 1 for a file of a known format that holds one image; 0 when nothing recognises it. Raises nothing.
int IEGetFileFramesCount(const QString& fileName);

// Reads the page tree's count without opening the document; 0 when there is none to be found. For use without a PDF
// engine.
int IEScanPDFPageCount(QIODevice& stream);
