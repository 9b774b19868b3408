// Writes GIF animations frame after frame.
#pragma once

#include "imaging/io/registry/CodecSlots.h"

#include <QByteArray>

class TIEGIFAnimationWriter : public TIEFrameWriter
{
public:
    // From the stream's position on; readable and seekable.
    explicit TIEGIFAnimationWriter(QIODevice& stream);

    // With the place, duration and colours that the record asks for; that of the first tells how often the animation
    // runs. The screen grows to hold the frame.
    void AddFrame(const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress) override;
    // The end of the file.
    void Finish(TProgressRec& progress) override;

private:
    QIODevice& fStream;
    const qint64 fStart;
    int fWidth = 0;
    int fHeight = 0;
    QByteArray fEnd; // comments, and the mark after the last frame
};
