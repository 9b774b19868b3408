// The library's callbacks: errors, input from a stream, output to a stream, and a watch over long calls. They run
// inside frames that an error jumps over, so nothing in them may own anything.
#pragma once

#include "imaging/bitmap/Progress.h"

#include <csetjmp>
#include <cstddef>
#include <cstdio>
#include <jpeglib.h>

class QIODevice;

constexpr int IEJpegCancelled = 0; // message code of an end asked for by the caller

struct TJpegErrorManager : jpeg_error_mgr
{
    std::jmp_buf Return; // set before every call of the library
    TProgressRec Work; // fails with every error, and stops the library
    int LastCode = 0; // of a warning or an error
    bool IsReadingHeader = false;
    jpeg_marker_struct* FirstMarker = nullptr; // of the saved ones, while the header is read

    TJpegErrorManager();
    static TJpegErrorManager& Of(jpeg_common_struct* info) { return *static_cast<TJpegErrorManager*>(info->err); }
};

struct TJpegSource : jpeg_source_mgr
{
    QIODevice* Stream = nullptr;
    bool StartOfFile = true;
    bool Ended = false;
    JOCTET Buffer[65536];

    void Attach(jpeg_decompress_struct& info, QIODevice& stream);
};

struct TJpegDestination : jpeg_destination_mgr
{
    QIODevice* Stream = nullptr;
    JOCTET Buffer[65536];

    void Attach(jpeg_compress_struct& info, QIODevice& stream);
};

// Ends calls that work through a whole file when the caller aborts, or when the file has an absurd number of scans.
struct TJpegWatch : jpeg_progress_mgr
{
    TJpegWatch();
};
