// The frames of an AVI file or another video.
#pragma once

#include "imaging/io/sources/ContainerReader.h"
#include "imaging/io/sources/VideoModule.h"

class TIEVideoSource : public TIEContainerReader
{
public:
    void CompleteFrame(TIEMultiBitmap::TFrame& frame) override;
    int Delay() const; // milliseconds from a frame to the next, once it is open

private:
    int Open(QIODevice& stream, TProgressRec& progress) override;
    void ReadFrame(int index, TIEBitmap* bitmap, TIOParams& params, TProgressRec& progress) override;

    std::unique_ptr<TIEVideoDecoder> fDecoder;
    double fDelay = 0; // milliseconds
    int64_t fBytesKept = 0; // of the frames that have joined a list
};
