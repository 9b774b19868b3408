// Reads and writes JPEG images, alone or inside other formats.
// Follows ITU-T T.81 with JFIF (T.871) and Exif (CIPA DC-008).
#pragma once

#include "imaging/bitmap/Progress.h"
#include "imaging/io/libjpeg/JpegEngine.h"

class TIEBitmap;
class TIOParams;

void ReadJpegStream(
    QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly = false);
void WriteJpegStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress);
bool IsJpegStream(QIODevice& stream);

// For JPEG data inside other formats.
struct TJpegReadOptions
{
    QIODevice* TablesStream = nullptr; // tables that the images of a file share
    bool GetInfoOnly = false; // header and metadata
    bool RawColor = false; // YCbCr stays as it is
    bool LoadMetadata = false; // where the record wants it too
    bool InvertCMYK = false;
    bool ReadICC = true;
    int MaxRows = -1;
    bool NativePixelFormat = false; // ie8g and ieCMYK where the data are; else ie24RGB always
};

// Reads one image after the other, for instance the strips of a page. The number of rows decoded.
class TIEJpegReader
{
public:
    int Read(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress,
        const TJpegReadOptions& options = {});

private:
    std::unique_ptr<TIEGenericJPEG> fEngine;
    bool fHasTables = false;
};

// The largest reduction (1, 2, 4 or 8) that isn't smaller than the image fitted into the wanted size.
int IEJpegAutoScale(int width, int height, int loadToWidth, int loadToHeight);
