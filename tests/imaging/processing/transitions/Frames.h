// Pictures whose every pixel tells where it came from, and the frames between them.
#pragma once

#include "imaging/processing/transitions/TransitionEffects.h"

#include <gtest/gtest.h>

// Red is 0 in the start frame and 255 in the new picture; green is the column, blue the row.
inline QRgb Marked(bool isNew, int x, int y)
{
    return qRgb(isNew ? 255 : 0, x, y);
}

template <typename TPixel> QImage PictureFrom(QSize size, const TPixel& pixel)
{
    QImage image(size, QImage::Format_RGB32);
    for (int y = 0; y < size.height(); ++y) {
        auto* row = reinterpret_cast<QRgb*>(image.scanLine(y));
        for (int x = 0; x < size.width(); ++x)
            row[x] = pixel(x, y);
    }
    return image;
}

struct TPicturePair
{
    QImage Start, Image;

    explicit TPicturePair(QSize size)
        : Start(PictureFrom(size, [](int x, int y) { return Marked(false, x, y); }))
        , Image(PictureFrom(size, [](int x, int y) { return Marked(true, x, y); }))
    { }
    QImage Frame(int style, int progress, uint32_t seed = 0) const
    {
        QImage display(Start.size(), QImage::Format_RGB32);
        DrawTransitionFrame(display, Start, Image, style, progress, seed);
        return display;
    }
};

inline bool IsNew(const QImage& frame, int x, int y)
{
    return qRed(PixelRow(frame, y)[x]) == 255;
}

// `check(pair, progress, W, H, X, Y)` for a wide and a tall picture of odd and even sides.
template <typename TCheck> void ForSomeFrames(const TCheck& check)
{
    for (QSize size : { QSize(101, 60), QSize(40, 67) }) {
        const TPicturePair pair(size);
        const int w = size.width(), h = size.height(), longer = std::max(w, h);
        for (int progress : { 1, 33, 50, 77, 99 }) {
            SCOPED_TRACE(testing::Message() << w << " x " << h << " at " << progress);
            const int done = qRound(longer * progress / 100.0);
            check(pair, progress, w, h, qRound(1.0 * done * w / longer), qRound(1.0 * done * h / longer));
        }
    }
}
