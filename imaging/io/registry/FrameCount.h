// How many frames or pages a file has.
#pragma once

#include "imaging/io/registry/ParamTypes.h"

class QIODevice;

// 1 for a file of a known format that holds one image; what nothing recognises is tried as a video, and has 0
// when it is none. Raises nothing.
int IEGetFileFramesCount(const QString& fileName, int fileType = ioUnknown);

inline int IEGIFFrameCountFile(const QString& fileName)
{
    return IEGetFileFramesCount(fileName, ioGIF);
}
inline int IETIFFPageCountFile(const QString& fileName)
{
    return IEGetFileFramesCount(fileName, ioTIFF);
}
inline int IEDCXPageCountFile(const QString& fileName)
{
    return IEGetFileFramesCount(fileName, ioDCX);
}
inline int IEICOImageCountFile(const QString& fileName)
{
    return IEGetFileFramesCount(fileName, ioICO);
}
inline int IECURImageCountFile(const QString& fileName) // -1: it is no cursor
{
    const int count = IEGetFileFramesCount(fileName, ioCUR);
    return count > 0 ? count : -1;
}

// Reads the page tree's count without opening the document; 0 when there is none to be found. For use without a PDF
// engine.
int IEScanPDFPageCount(QIODevice& stream);
