// Writes GIF animations frame after frame.
#pragma once

#include "imaging/io/registry/CodecSlots.h"

#include <QByteArray>

class TIEGIFAnimationWriter : public TIEFrameWriter
{
public:
    // From the stream's position on; readable and seekable.
    explicit TIEGIFAnimationWriter(QIODevice& stream, QSize screen = {});

    // With the place, duration and colours that the record asks for; that of the first tells how often the animation
    // runs. The screen grows to hold the frame; where it is known, white fills it around smaller pictures, since
    // players show different things there.
    void AddFrame(const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress) override;
    // The end of the file.
    void Finish(TProgressRec& progress) override;

private:
    QIODevice& fStream;
    const qint64 fStart;
    const QSize fScreen;
    bool fIsBlank = true; // when the next frame is drawn
    int fWidth = 0;
    int fHeight = 0;
    QByteArray fEnd; // comments, and the mark after the last frame
};
