#include "imaging/processing/artistic/RandomPixels.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/pixels/BitRows.h"

#include <QRandomGenerator>

#include <cmath>
#include <numbers>
#include <vector>

namespace {

constexpr int LotCount = 1 << 16;

// Lots to draw from: each level has as many as the normal distribution gives it.
std::vector<uint8_t> LotsFor(double mean, double deviation)
{
    std::vector<uint8_t> lots;
    for (int level = 0; level < 255 && deviation != 0; ++level) {
        const double upTo = std::erfc((mean - (level + 0.5) / 255) / (std::abs(deviation) * std::numbers::sqrt2)) / 2;
        lots.resize(std::max(lots.size(), size_t(IERound(upTo * LotCount))), uint8_t(level));
    }
    lots.resize(LotCount, deviation != 0 ? 255 : IELimit255(IERound(mean * 255)));
    return lots;
}

// SplitMix64 of Steele, Lea and Flood: well mixed bits for every number counted.
uint64_t Mixed(uint64_t number)
{
    uint64_t bits = number * 0x9E3779B97F4A7C15;
    bits = (bits ^ bits >> 30) * 0xBF58476D1CE4E5B9;
    bits = (bits ^ bits >> 27) * 0x94D049BB133111EB;
    return bits ^ bits >> 31;
}

} // namespace

void IERandomPixels(TIEBitmap& bitmap, const TIEArea& area, double mean, double standardDeviation)
{
    if (!bitmap.CheckFormat_Exception({ ie1g, ie8g, ie24RGB, ie32RGB }, 6060127))
        return;
    const int step = bitmap.BitCount() / 8;
    if (step == 0 && standardDeviation == 0)
        mean = mean > 0.5; // exactly one half would round up to white
    const std::vector<uint8_t> allLots = LotsFor(mean, standardDeviation);
    const uint64_t seed = QRandomGenerator::global()->generate64();
    const TIEArea part = area.ClippedTo(bitmap);
    IEForRows(part, {}, [&](int y) {
        const uint8_t* lots = allLots.data();
        uint8_t* row = bitmap.Scanline(y);
        const uint64_t start = seed + (uint64_t(y) << 32);
        for (int x = part.x1, end = part.x2, size = step; x < end; ++x) {
            const uint64_t bits = Mixed(start + uint64_t(x));
            if (size == 0)
                IESetBit(row, size_t(x), lots[uint16_t(bits)] > 127);
            else
                row[x * size] = lots[uint16_t(bits)];
            if (size >= 3) {
                row[x * size + 1] = lots[uint16_t(bits >> 16)];
                row[x * size + 2] = lots[uint16_t(bits >> 32)];
            }
        }
    });
}
