#include "imaging/processing/morphology/IsolatedPixels.h"

#include "imaging/processing/pixels/BitRows.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <utility>
#include <vector>

namespace {

class TSpeckFinder
{
public:
    TSpeckFinder(const TIEBitmap& bitmap, int pixelsCount, bool checkDiagonals)
        : fVisited(IEWorkBitmap(bitmap.Width(), bitmap.Height(), ie8g))
        , fLargest(size_t(pixelsCount))
        , fDiagonals(checkDiagonals)
    { }

    // The group around `seed`, depth first and clockwise from the top left; nothing when it is too large for a speck.
    template <typename Belongs> const std::vector<QPoint>& SpeckAt(QPoint seed, const Belongs& belongs)
    {
        static constexpr QPoint LastToFirst[] = { { -1, 0 }, { -1, 1 }, { 0, 1 }, { 1, 1 }, { 1, 0 }, { 1, -1 },
            { 0, -1 }, { -1, -1 } };
        fGroup.clear();
        fWaiting.assign(1, seed);
        while (!fWaiting.empty() && fGroup.size() <= fLargest) {
            const QPoint at = fWaiting.back();
            fWaiting.pop_back();
            if (std::exchange(Visited(at), true))
                continue;
            fGroup.push_back(at);
            for (size_t i = 0; i < std::size(LastToFirst); i += fDiagonals ? 1 : 2)
                if (const QPoint next = at + LastToFirst[i]; IsInside(next) && belongs(next) && !Visited(next))
                    fWaiting.push_back(next);
        }
        for (const QPoint point : fGroup)
            Visited(point) = false;
        if (fGroup.size() > fLargest)
            fGroup.clear();
        return fGroup;
    }

private:
    bool IsInside(QPoint p) const
    {
        return unsigned(p.x()) < unsigned(fVisited.Width()) && unsigned(p.y()) < unsigned(fVisited.Height());
    }
    uint8_t& Visited(QPoint p) { return fVisited.Scanline(p.y())[p.x()]; }

    TIEBitmap fVisited;
    size_t fLargest;
    bool fDiagonals;
    std::vector<QPoint> fGroup, fWaiting;
};

// A group that was too large stays so; a pixel that joins it needs no search.
template <typename Value, typename IsNoise, typename Replace>
void RemoveSpecks(TSpeckFinder finder, const TIEArea& area, const Value& value, const IsNoise& isNoise,
    const Replace& replace, const TIEProgressEvent& onProgress)
{
    TProgressRec progress;
    progress.OnProgress = onProgress;
    progress.Start(area.Height());
    for (int y = area.y1; y < area.y2; ++y) {
        bool leftIsLarge = false;
        for (int x = area.x1; x < area.x2; ++x) {
            const auto seed = value({ x, y });
            if (leftIsLarge && value({ x - 1, y }) == seed)
                continue;
            leftIsLarge = false;
            if (!isNoise(seed))
                continue;
            const std::vector<QPoint>& speck = finder.SpeckAt({ x, y }, [&](QPoint p) { return value(p) == seed; });
            leftIsLarge = speck.empty();
            std::for_each(speck.begin(), speck.end(), replace);
        }
        progress.Step(y - area.y1 + 1);
    }
}

class TColors
{
public:
    explicit TColors(TIEBitmap& bitmap)
        : fBitmap(bitmap)
        , fStep(size_t(bitmap.BitCount() / 8))
    { }

    TRGB& At(int x, int y) const { return *reinterpret_cast<TRGB*>(fBitmap.Scanline(y) + size_t(x) * fStep); }

    // Looks at ever larger squares; only their outlines hold anything new.
    TRGB NearestOther(int x, int y) const
    {
        const TRGB own = At(x, y);
        const int width = fBitmap.Width(), height = fBitmap.Height();
        TRGB best;
        int least = INT32_MAX;
        for (int half = 1; least == INT32_MAX && half < std::max(width, height); ++half)
            for (int column = std::max(x - half, 0); column <= std::min(x + half, width - 1); ++column)
                for (int row = y - half; row <= y + half; row += std::abs(column - x) == half ? 1 : 2 * half) {
                    if (row < 0 || row >= height)
                        continue;
                    const TRGB other = At(column, row);
                    const int r = other.r - own.r, g = other.g - own.g, b = other.b - own.b;
                    if (const int distance = r * r + g * g + b * b; distance > 0 && distance < least) {
                        least = distance;
                        best = other;
                    }
                }
        return best;
    }

private:
    TIEBitmap& fBitmap;
    size_t fStep;
};

} // namespace

void IERemoveIsolatedPixels1g(TIEBitmap& bitmap, const TIEArea& area, bool noiseBit, int pixelsCount,
    bool checkDiagonals, const TIEProgressEvent& onProgress)
{
    if (bitmap.IsEmpty() || !bitmap.CheckFormat_Exception(ie1g) || pixelsCount <= 0)
        return;
    RemoveSpecks(
        { bitmap, pixelsCount, checkDiagonals }, area.ClippedTo(bitmap),
        [&](QPoint p) { return IEGetBit(bitmap.Scanline(p.y()), size_t(p.x())); },
        [&](bool bit) { return bit == noiseBit; },
        [&](QPoint p) { IESetBit(bitmap.Scanline(p.y()), size_t(p.x()), !noiseBit); }, onProgress);
}

void IERemoveIsolatedPixelsRGB(
    TIEBitmap& bitmap, const TIEArea& area, int pixelsCount, bool checkDiagonals, const TIEProgressEvent& onProgress)
{
    const TIEArea clipped = area.ClippedTo(bitmap);
    if (!bitmap.CheckFormat_Exception({ ie24RGB, ie32RGB }) || pixelsCount <= 0 || clipped.Width() < 3)
        return;
    const TColors colors(bitmap);
    RemoveSpecks(
        { bitmap, pixelsCount, checkDiagonals }, clipped, [&](QPoint p) { return colors.At(p.x(), p.y()); },
        [](TRGB) { return true; }, [&](QPoint p) { colors.At(p.x(), p.y()) = colors.NearestOther(p.x(), p.y()); },
        onProgress);
}
