// The frames of an animated WebP file.
#pragma once

#include "imaging/bitmap/Progress.h"

#include <QByteArray>

#include <memory>

class TIEBitmap;
struct TWebPContainer;
struct WebPAnimDecoder;

// Frames are drawn over those before them. The decoder therefore stays where it is after a frame: whoever goes on to
// the next one waits for that one only.
class TWebPAnimation
{
public:
    // The bitmap becomes ie32RGB of the animation's size. False when a frame before it is damaged already. Every call
    // gives the same file, standing at its start.
    bool Decode(QIODevice& stream, const TWebPContainer& file, int index, TIEBitmap& bitmap, TProgressRec& progress);

private:
    struct TDeleter
    {
        void operator()(WebPAnimDecoder* decoder) const;
    };

    bool GoTo(int index, TProgressRec& progress);

    QByteArray fFile;
    std::unique_ptr<WebPAnimDecoder, TDeleter> fDecoder;
    int fDecoded = 0; // frames
    const uint8_t* fPixels = nullptr; // after the last of them
};
