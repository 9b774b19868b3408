// Reads one GIF file, once or picture after picture.
#pragma once

#include "imaging/codecs/gif/GifScreen.h"
#include "imaging/io/multiframe/HeldAnimation.h"

class TIEGIFReader : public TIEAnimationReader
{
public:
    // As ReadGIFStream. Every call must give the same file: the reader knows its structure, and goes on from the last
    // picture where it can, so that showing all in turn costs one drawing for each frame.
    void Read(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly);
    void Read(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress) override
    {
        Read(stream, bitmap, params, progress, false);
    }
    void ReadRecord(QIODevice& stream, TIOParams& params, TProgressRec& progress) override
    {
        TIEBitmap noPixels;
        Read(stream, noPixels, params, progress, true);
    }
    void CompleteFrame(TIEMultiBitmap::TFrame& frame) override;
    int DelayOf(int number) override { return DelayAfter(fFile.Frames[size_t(number)].DelayTime); }
    std::unique_ptr<TIEAnimationReader> Copy() const override { return std::make_unique<TIEGIFReader>(*this); }

private:
    int DelayAfter(int hundredths);
    void ReadParams(TIEBufferedReadStream& input, const TIEGIFFrame& frame, TIOParams& params) const;
    QSize ScreenSize(int frameIndex) const;
    bool ShowFrame(TIEBufferedReadStream& input, int index, TColor background, TProgressRec& progress);

    TIEGIFStructure fFile;
    TIEGIFScreen fScreen;
    int fShownFrame = -1;
    TIEPixelFormat fHighestFormat = ieNull; // of the frames of the list
    int fLastDelay = 100; // milliseconds
};
