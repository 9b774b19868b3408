// Reads one GIF file, once or picture after picture.
#pragma once

#include "imaging/codecs/gif/GifScreen.h"

class TIOParams;
struct TProgressRec;

class TIEGIFReader
{
public:
    // As ReadGIFStream. Every call must give the same file: the reader knows its structure, and goes on from the last
    // picture where it can, so that showing all in turn costs one drawing for each frame.
    void Read(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly = false);

private:
    void ReadParams(TIEBufferedReadStream& input, const TIEGIFFrame& frame, TIOParams& params) const;
    QSize ScreenSize(int frameIndex) const;
    bool ShowFrame(TIEBufferedReadStream& input, int index, TColor background, TProgressRec& progress);

    TIEGIFStructure fFile;
    TIEGIFScreen fScreen;
    int fShownFrame = -1;
};
