// The pixels of one frame.
#pragma once

#include "imaging/bitmap/PixelStore.h"
#include "imaging/codecs/gif/GifStructure.h"

class TIEGIFPixels
{
public:
    // What damaged data leaves out is transparent where the frame has transparency. `Complete` tells of damage; false
    // answers a frame without size, or without memory for it.
    bool Read(TIEBufferedReadStream& input, const TIEGIFStructure& file, const TIEGIFFrame& frame);

    bool Complete = false;
    std::array<TRGB, 256> Colors;
    int ColorCount = 0;
    bool IsBlackAndWhite() const; // in this order, and nothing else

    const uint8_t* Row(int y) const { return fIndexes.Data() + size_t(StoredRow(y)) * size_t(fWidth); }

private:
    int StoredRow(int y) const;

    TIEPixelStore fIndexes; // in the order of the file
    int fWidth = 0;
    int fHeight = 0;
    bool fInterlaced = false;
};
