// The screen of a GIF animation: every frame is drawn over what those before it left.
#pragma once

#include "imaging/bitmap/Bitmap.h"
#include "imaging/codecs/gif/GifPixels.h"

#include <QRect>

class TIEGIFScreen
{
public:
    // Grows to this size where it is smaller. False when the memory can't be had.
    bool Enlarge(const QSize& size, TColor background);
    void Draw(const TIEGIFPixels& pixels, const TIEGIFFrame& frame);
    void CopyTo(TIEBitmap& bitmap, bool nativePixelFormat) const;

private:
    void RemoveLastFrame();
    void CopyArea(const TIEBitmap& from, QPoint at, TIEBitmap& to, QPoint target) const;

    TIEBitmap fPicture; // ie24RGB; transparent where nothing was drawn
    TColor fBackground = clBlack;
    TIEPixelFormat fFormat = ie1g; // the least that holds the frames so far
    QRect fArea; // the part of the screen that the last frame covers
    TIEGIFAction fAction = ioGIF_None; // what becomes of it
    TIEBitmap fBefore; // what stood there before it
};
