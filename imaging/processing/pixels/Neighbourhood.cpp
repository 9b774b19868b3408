#include "imaging/processing/pixels/Neighbourhood.h"

#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/ThreadPool.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <vector>

namespace {

// One thread's rows. What it needs of its neighbours' rows is copied before any of them starts.
class TStripe
{
public:
    TStripe(TIEBitmap& bitmap, const TIEArea& area, int reachX, int reachY)
        : fBitmap(bitmap)
        , fArea(area)
        , fReachX(reachX)
        , fReachY(reachY)
        , fStep(bitmap.BitCount() / 8)
        , fKept(IEWorkBitmap(area.Width() + 2 * reachX, 3 * reachY + 1, bitmap.PixelFormat()))
    {
        for (int y = area.y1 - reachY; y < area.y1; ++y)
            Keep(y);
        for (int y = area.y2; y < area.y2 + reachY; ++y)
            Keep(y);
    }

    void Run(const TIERowFilter& filter, const TIEProgressEvent& onProgress)
    {
        TProgressRec progress;
        progress.OnProgress = onProgress;
        progress.Per1 = 100 / (fArea.Height() - 0.5);
        std::vector<const uint8_t*> rows(size_t(2 * fReachY + 1));
        int kept = fArea.y1;
        for (int y = fArea.y1; y < fArea.y2; ++y) {
            TIEThreadPool::EndIfStopped();
            for (; kept < std::min(y + fReachY + 1, fArea.y2); ++kept)
                Keep(kept);
            for (int dy = -fReachY; dy <= fReachY; ++dy)
                rows[size_t(dy + fReachY)] = Place(y + dy) + fReachX * fStep;
            filter(rows.data() + fReachY, fBitmap.Scanline(y) + fArea.x1 * fStep, fArea.Width());
            progress.Report(std::min(100, int((y - fArea.y1 + 1) * progress.Per1)));
        }
    }

private:
    // A ring for the rows above and around the present one; behind it those below the stripe.
    uint8_t* Place(int y)
    {
        const int ring = 2 * fReachY + 1;
        return fKept.Scanline(y < fArea.y2 ? (y + fReachY) % ring : ring + y - fArea.y2);
    }

    void Keep(int y)
    {
        const uint8_t* row = fBitmap.Scanline(std::clamp(y, 0, fBitmap.Height() - 1));
        const auto neighbour = [&](int x) { return row + std::clamp(x, 0, fBitmap.Width() - 1) * fStep; };
        uint8_t* out = Place(y);
        for (int x = fArea.x1 - fReachX; x < fArea.x1; ++x)
            out = std::copy_n(neighbour(x), fStep, out);
        out = std::copy_n(neighbour(fArea.x1), fArea.Width() * fStep, out);
        for (int x = fArea.x2; x < fArea.x2 + fReachX; ++x)
            out = std::copy_n(neighbour(x), fStep, out);
    }

    TIEBitmap& fBitmap;
    TIEArea fArea;
    int fReachX, fReachY, fStep;
    TIEBitmap fKept;
};

} // namespace

void IEFilterRows(TIEBitmap& bitmap, const TIEArea& area, int reachX, int reachY, const TIEProgressEvent& onProgress,
    const TIERowFilter& filter)
{
    const TIEArea part = area.ClippedTo(bitmap);
    if (part.IsEmpty())
        return;
    const int count =
        std::clamp(IEGlobalSettings().ImageProcThreads(int64_t(part.Width()) * part.Height()), 1, part.Height());
    const auto border = [&](int stripe) { return part.y1 + int(int64_t(part.Height()) * stripe / count); };
    std::vector<TStripe> stripes;
    stripes.reserve(size_t(count));
    for (int i = 0; i < count; ++i)
        stripes.emplace_back(bitmap, TIEArea { part.x1, border(i), part.x2, border(i + 1) }, reachX, reachY);
    TIEThreadPool::RunStripes(count, count,
        [&](int, int, int stripe) { stripes[size_t(stripe)].Run(filter, stripe == 0 ? onProgress : nullptr); });
}
