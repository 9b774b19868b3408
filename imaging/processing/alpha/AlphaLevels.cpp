#include "imaging/processing/alpha/AlphaLevels.h"

#include "imaging/processing/pixels/Plane.h"

namespace {

// Distances in thirds of a pixel: with these two steps they come within a few percent of the true ones.
constexpr int Straight = 3, Diagonal = 4, DeepestFeather = 20000;

// Hands distances on from the neighbouring row, then along this one. Rows have a spare value at both ends.
void Spread(uint16_t* row, const uint16_t* neighbour, int width, int direction)
{
    for (int x = 1; x <= width; ++x)
        row[x] = std::min(std::min(row[x], uint16_t(neighbour[x] + Straight)),
            uint16_t(std::min(neighbour[x - 1], neighbour[x + 1]) + Diagonal));
    uint16_t* value = direction > 0 ? row : row + width + 1;
    for (int left = width, last = *value; left > 0; --left) {
        value += direction;
        last = std::min<int>(*value, last + Straight);
        *value = uint16_t(last);
    }
}

} // namespace

void IEChangeAlpha(TIEBitmap& bitmap, const std::function<void(TIEBitmap& alpha)>& change)
{
    if (!bitmap.HasAlphaChannel())
        return;
    bitmap.SynchronizeRGBA(true);
    TIEBitmap& alpha = bitmap.AlphaChannel();
    if (alpha.IsEmpty())
        IERaiseNoMemory();
    change(alpha);
    alpha.SyncFull();
    bitmap.SynchronizeRGBA(false);
}

void IEAlphaRangeCast(TIEBitmap& alpha, const TIEArea& area, int beginAlpha, int endAlpha, int castAlpha,
    int outerValue, const TIEProgressEvent& onProgress)
{
    const auto cast = [&](int value) {
        return value >= beginAlpha && value <= endAlpha ? castAlpha : outerValue >= 0 ? outerValue : value;
    };
    if (alpha.CheckFormat_Exception({ ie8p, ie8g }, 6060149))
        IEMapLevels(alpha, area, IEMakeLevelTable(cast), onProgress);
}

void IEFeatherAlphaEdges(TIEBitmap& alpha, int depth)
{
    if (!alpha.CheckFormat_Exception(ie8g) || depth <= 0)
        return;
    const int width = alpha.Width(), height = alpha.Height();
    const auto far = uint16_t((std::min(depth, DeepestFeather) + 1) * Straight);
    TIEPlane<uint16_t> distances(width + 2, height + 2);
    std::fill(distances[0], distances[height + 2], far);
    for (int y = 1; y <= height; ++y) {
        std::transform(alpha.Scanline(y - 1), alpha.Scanline(y - 1) + width, distances[y] + 1,
            [far](uint8_t value) { return value ? far : uint16_t(0); });
        Spread(distances[y], distances[y - 1], width, 1);
    }
    for (int y = height; y >= 1; --y)
        Spread(distances[y], distances[y + 1], width, -1);
    IEForRows(TIEArea::Of(alpha), {}, [&](int y) {
        std::transform(alpha.Scanline(y), alpha.Scanline(y) + width, distances[y + 1] + 1, alpha.Scanline(y),
            [far](int value, int distance) { return uint8_t(float(value * distance) / far); });
    });
}
