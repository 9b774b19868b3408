#include "imaging/processing/pixels/Area.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/ThreadPool.h"

TIEArea TIEArea::Of(const TIEBitmap& bitmap)
{
    return { 0, 0, bitmap.Width(), bitmap.Height() };
}

TIEArea TIEArea::ClippedTo(const TIEBitmap& bitmap) const
{
    return { std::max(x1, 0), std::max(y1, 0), std::min(x2, bitmap.Width()), std::min(y2, bitmap.Height()) };
}

void IEForStripes(const TIEArea& area, const TIEProgressEvent& onProgress,
    const std::function<void(int first, int end, const TIERowDone& rowDone)>& work)
{
    if (area.IsEmpty())
        return;
    const int threads = IEGlobalSettings().ImageProcThreads(int64_t(area.Width()) * area.Height());
    TIEThreadPool::RunStripes(area.Height(), threads, [&](int first, int end, int stripe) {
        int reported = -1;
        work(area.y1 + first, area.y1 + end, [&](int row) {
            TIEThreadPool::EndIfStopped();
            if (stripe != 0 || !onProgress)
                return;
            const int percent = std::min(100, int((row - area.y1 + 1) * (100 / (end - 0.5))));
            if (percent != reported)
                onProgress(reported = percent);
        });
    });
}

void IEForRows(const TIEArea& area, const TIEProgressEvent& onProgress, const std::function<void(int row)>& work)
{
    IEForStripes(area, onProgress, [&](int first, int end, const TIERowDone& rowDone) {
        for (int row = first; row < end; ++row) {
            work(row);
            rowDone(row);
        }
    });
}
