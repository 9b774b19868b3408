// Packs the rows of channels and writes them behind the table of their lengths.
#pragma once

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Progress.h"

#include <functional>

// One row of one channel as files hold it.
void IEMakePSDColorRow(const TIEBitmap& bitmap, int channel, int y, uint8_t* row);
void IEMakePSDAlphaRow(const TIEBitmap& bitmap, int depth, int y, uint8_t* row);
void IEMakePSDPlaneRow(const uint8_t* values, int width, int depth, uint8_t* row); // of 8-bit values
void IEMixPSDRowWithWhite(const TIEBitmap& bitmap, int depth, int y, uint8_t* row); // by the bitmap's alpha

class TPSDChannelWriter
{
public:
    TPSDChannelWriter(QIODevice& stream, TProgressRec& progress, bool isLarge)
        : fStream(stream)
        , fProgress(progress)
        , fIsLarge(isLarge)
    { }

    // `count` channels of the same size with one table. The rows are made on several threads. The bytes written; 0, and
    // Aborting set, when it failed or was stopped.
    using TMakeRow = std::function<void(int channel, int y, uint8_t* row)>;
    int64_t Write(int count, int height, size_t rowBytes, const TMakeRow& makeRow);

private:
    QIODevice& fStream;
    TProgressRec& fProgress;
    bool fIsLarge;
    int fRowsDone = 0;
};
