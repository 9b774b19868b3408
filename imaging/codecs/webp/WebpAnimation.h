// The frames of an animated WebP file.
#pragma once

#include "imaging/bitmap/Progress.h"

#include <QByteArray>
#include <QSize>

#include <memory>

class TIEBitmap;
struct WebPAnimDecoder;

// Frames are drawn over those before them. The decoder therefore stays where it is after a frame: whoever goes on to
// the next one waits for that one only.
class TWebPAnimation
{
public:
    // For the file that this thread read last, with the decoder where it was left; for another one anew.
    static TWebPAnimation& ForFile(const QByteArray& file);

    // The bitmap becomes ie32RGB of the animation's size. False when a frame before it is damaged already.
    bool Decode(int index, QSize size, TIEBitmap& bitmap, TProgressRec& progress);

private:
    struct TDeleter
    {
        void operator()(WebPAnimDecoder* decoder) const;
    };

    explicit TWebPAnimation(const QByteArray& file);
    bool GoTo(int index, TProgressRec& progress);

    QByteArray fFile;
    std::unique_ptr<WebPAnimDecoder, TDeleter> fDecoder;
    int fDecoded = 0; // frames
    const uint8_t* fPixels = nullptr; // after the last of them
};
