#include "imaging/processing/transitions/EffectFrame.h"

#include "imaging/bitmap/ThreadPool.h"

#include <algorithm>

TEffectFrame::TEffectFrame(QImage& display, const QImage& start, const QImage& image, int progress, uint32_t seed)
    : Start(start)
    , Image(image)
    , W(display.width())
    , H(display.height())
    , Progress(progress)
    , Seed(seed)
    , fBits(display.bits())
    , fRowLen(display.bytesPerLine())
{
    if (H > W) {
        Y = MulDiv(H, progress, 100);
        X = MulDiv(Y, W, H);
    } else {
        X = MulDiv(W, progress, 100);
        Y = MulDiv(X, H, W);
    }
}

TEffectAxis TEffectFrame::Axis(TDirection direction) const
{
    return direction == TDirection::Horizontal ? TEffectAxis { direction, W, H, X, Y }
                                               : TEffectAxis { direction, H, W, Y, X };
}

void ForEffectRows(const QRect& area, const std::function<void(int first, int end)>& work)
{
    // The memory is the limit, so more threads would only take cores from whoever loads the next picture.
    constexpr int64_t PixelsPerStripe = 500'000, MostStripes = 4;
    if (area.isEmpty())
        return;
    const int stripes = int(std::min(int64_t(area.width()) * area.height() / PixelsPerStripe, MostStripes));
    TIEThreadPool::RunStripes(
        area.height(), stripes, [&](int first, int end, int) { work(area.top() + first, area.top() + end); });
}
