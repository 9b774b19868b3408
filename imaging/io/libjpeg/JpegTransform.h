// Moves the compressed blocks of a JPEG image: turning, mirroring and cutting without loss.
#pragma once

#include "imaging/io/libjpeg/JpegEngine.h"

#include <cstdio>
#include <jpeglib.h>

struct TJpegRect
{
    int X = 0, Y = 0, Width = 0, Height = 0;
};

struct TJpegTransformOption
{
    TIEJpegTransform Transform = iejtNone;
    bool Trim = false;
    bool ForceGrayscale = false;
    TJpegRect Cut; // what iejtCut keeps

    // Made by IEJpegRequestWorkspace
    TJpegRect Region; // the part of the source that is kept, beginning at a block
    int Components = 0;
    jvirt_barray_ptr* Workspace = nullptr; // the new image's coefficients
};

// These run inside the library's error handling: on failure they leave by its jump.
void IEJpegRequestWorkspace(jpeg_decompress_struct& source, TJpegTransformOption& option); // before reading them
void IEJpegAdjustParameters(
    jpeg_decompress_struct& source, jpeg_compress_struct& target, const TJpegTransformOption& option);
void IEJpegExecuteTransform(
    jpeg_decompress_struct& source, jvirt_barray_ptr* coefficients, const TJpegTransformOption& option);
