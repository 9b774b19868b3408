// A PostScript or PDF file that a hub writes page by page, over several calls.
#pragma once

#include "imaging/io/params/IOParams.h"
#include "imaging/io/registry/CodecSlots.h"
#include "platform/SafeFile.h"

struct TIEOpenDocument
{
    explicit TIEOpenDocument(const QString& fileName)
        : File(fileName)
    { }
    ~TIEOpenDocument(); // closes one that is still open

    bool Close(TProgressRec& progress);

    TSafeFile File;
    TIOParams Record; // the hub's, as it was last seen
    std::unique_ptr<TIEFrameWriter> Writer; // while it is open
};
