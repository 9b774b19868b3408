#include "imaging/codecs/gif/GifScreen.h"

#include "imaging/processing/pixels/PixelMaps.h"

bool TIEGIFScreen::Enlarge(const QSize& size, TColor background)
{
    constexpr int Transparent = 0;
    fBackground = background;
    if (fPicture.IsEmpty())
        return fPicture.Allocate(size.width(), size.height(), ie24RGB, background, Transparent);
    const int width = std::max(size.width(), fPicture.Width()), height = std::max(size.height(), fPicture.Height());
    return (width == fPicture.Width() && height == fPicture.Height())
        || fPicture.Resize(width, height, background, Transparent);
}

void TIEGIFScreen::Draw(const TIEGIFPixels& pixels, const TIEGIFFrame& frame)
{
    RemoveLastFrame();
    fAction = frame.Action;
    fArea = QRect(frame.X, frame.Y, frame.Width, frame.Height) & QRect(0, 0, fPicture.Width(), fPicture.Height());
    if (fArea.isEmpty())
        return;
    if (fAction == ioGIF_RestorePrev) {
        IECheckMemory(fBefore.Allocate(fArea.width(), fArea.height(), ie24RGB, TIEBitmap::NoFill, 0));
        CopyArea(fPicture, fArea.topLeft(), fBefore, {});
    }
    const int transparent = frame.HasTransparency ? frame.TransparentIndex : -1;
    TIEBitmap& alphaPlane = fPicture.AlphaChannel();
    for (int y = 0; y < fArea.height(); y++) {
        const uint8_t* indexes = pixels.Row(y);
        TRGB* colors = fPicture.Scanline<TRGB>(fArea.y() + y) + fArea.x();
        uint8_t* alpha = alphaPlane.Scanline(fArea.y() + y) + fArea.x();
        for (int x = 0; x < fArea.width(); x++)
            if (indexes[x] != transparent) {
                colors[x] = pixels.Colors[indexes[x]];
                alpha[x] = 255;
            }
    }
    const TIEPixelFormat format = pixels.IsBlackAndWhite() ? ie1g : frame.Table.Bits ? ie24RGB : ie8p;
    fFormat = std::max(fFormat, format);
}

void TIEGIFScreen::RemoveLastFrame()
{
    if (fArea.isEmpty())
        return;
    if (fAction == ioGIF_DrawBackground) {
        fPicture.FillRect(fArea.left(), fArea.top(), fArea.right(), fArea.bottom(), fBackground);
        fPicture.AlphaFillRect(fArea.left(), fArea.top(), fArea.right(), fArea.bottom(), 0);
    } else if (fAction == ioGIF_RestorePrev) {
        CopyArea(fBefore, {}, fPicture, fArea.topLeft());
    }
}

void TIEGIFScreen::CopyArea(const TIEBitmap& from, QPoint at, TIEBitmap& to, QPoint target) const
{
    from.CopyRectTo(to, at.x(), at.y(), target.x(), target.y(), fArea.width(), fArea.height());
}

void TIEGIFScreen::CopyTo(TIEBitmap& bitmap, bool nativePixelFormat) const
{
    bitmap.AssignEx(fPicture);
    if (!bitmap.HasAlphaChannel(true))
        bitmap.RemoveAlphaChannel();
    if (fFormat == ie1g || (fFormat == ie8p && nativePixelFormat))
        bitmap.SetPixelFormat(fFormat);
}
