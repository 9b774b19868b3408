#include "imaging/processing/resample/OneBitResample.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/ThreadPool.h"
#include "imaging/processing/pixels/BitRows.h"

#include <bit>
#include <vector>

namespace {

// Where a destination pixel lies between two source pixels, in 1 / 131072.
struct Place
{
    int first, second, fraction;
    int Between(int from, int to) const { return from + (((to - from) * fraction) >> 17); }
};

std::vector<Place> Places(int sourceSize, int targetSize)
{
    const double scale = double(targetSize) / sourceSize;
    std::vector<Place> places;
    places.reserve(size_t(targetSize));
    for (int i = 0; i < targetSize; ++i) {
        const double x = i / scale;
        const int first = std::min(int(x), sourceSize - 1);
        places.push_back({ first, std::min(first + 1, sourceSize - 1), int((x - first) * 131072) });
    }
    return places;
}

void StretchRow(const uint8_t* bits, const std::vector<Place>& columns, std::vector<uint8_t>& levels)
{
    for (size_t x = 0; x < columns.size(); ++x) {
        const Place& place = columns[x];
        levels[x] = uint8_t(place.Between(
            IEGetBit(bits, size_t(place.first)) ? 255 : 0, IEGetBit(bits, size_t(place.second)) ? 255 : 0));
    }
}

struct Block
{
    int first, last;
};

std::vector<Block> RowBlocks(int y1, int y2, int sourceSize, int targetSize)
{
    const double ratio = double(y2 - y1 + 1) / targetSize;
    std::vector<Block> blocks;
    for (int i = 0; i < targetSize; ++i)
        blocks.push_back({ std::clamp(y1 + int(ratio * i - ratio / 2), 0, sourceSize - 1),
            std::clamp(y1 + int(int(ratio) / 2.0 + ratio * i), 0, sourceSize - 1) });
    return blocks;
}

std::vector<Block> ColumnBlocks(int x1, int x2, int sourceSize, int targetSize)
{
    const double ratio = double(x2 - x1 + 1) / targetSize;
    std::vector<Block> blocks;
    for (int i = 0; i < targetSize; ++i)
        blocks.push_back({ std::clamp(x1 + int(ratio * i - ratio / 2), 0, sourceSize - 1),
            std::clamp(x1 + int(ratio / 2 + ratio * i), 0, sourceSize - 1) });
    return blocks;
}

int CountBits(const uint8_t* row, Block block)
{
    const int firstByte = block.first / 8, lastByte = block.last / 8;
    const auto firstMask = uint8_t(0xFF >> (block.first & 7));
    const auto lastMask = uint8_t(0xFF << (7 - (block.last & 7)));
    if (firstByte == lastByte)
        return std::popcount(uint8_t(row[firstByte] & firstMask & lastMask));
    int count = std::popcount(uint8_t(row[firstByte] & firstMask)) + std::popcount(uint8_t(row[lastByte] & lastMask));
    for (int i = firstByte + 1; i < lastByte; ++i)
        count += std::popcount(row[i]);
    return count;
}

int ThreadsFor(const TIEBitmap& source)
{
    return IEGlobalSettings().ImageProcThreads(int64_t(source.Width()) * source.Height());
}

} // namespace

void IELinearResample1To24(const TIEBitmap& source, TIEBitmap& target)
{
    if (source.IsEmpty() || target.IsEmpty() || !source.CheckFormat_Exception(ie1g, 6060011)
        || !target.CheckFormat_Exception(ie24RGB, 6060011))
        return;
    if (source.Width() == target.Width() && source.Height() == target.Height()) {
        for (int y = 0; y < source.Height(); ++y)
            source.CopyColorRow(y, target.Scanline<TRGB>(y));
        return;
    }
    if (target.Width() < source.Width() && target.Height() < source.Height()) {
        IEShrink1To24Gray(source, 0, 0, source.Width() - 1, source.Height() - 1, target);
        return;
    }
    const std::vector<Place> columns = Places(source.Width(), target.Width());
    const std::vector<Place> rows = Places(source.Height(), target.Height());
    TIEThreadPool::RunStripes(target.Height(), ThreadsFor(target), [&](int firstRow, int end, int) {
        std::vector<uint8_t> upper(columns.size()), lower(columns.size());
        int held = -1;
        for (int y = firstRow; y < end; ++y) {
            const Place& place = rows[size_t(y)];
            if (place.first != held) {
                StretchRow(source.Scanline(place.first), columns, upper);
                StretchRow(source.Scanline(place.second), columns, lower);
                held = place.first;
            }
            TRGB* out = target.Scanline<TRGB>(y);
            for (size_t x = 0; x < columns.size(); ++x) {
                const auto level = uint8_t(place.Between(upper[x], lower[x]));
                out[x] = { level, level, level };
            }
        }
    });
}

void IEShrink1To24Gray(const TIEBitmap& source, int x1, int y1, int x2, int y2, TIEBitmap& target)
{
    if (source.IsEmpty() || target.IsEmpty())
        return;
    source.CheckFormat_Exception(ie1g, 6060021, true);
    target.CheckFormat_Exception(ie24RGB, 6060021, true);
    const std::vector<Block> columns = ColumnBlocks(x1, x2, source.Width(), target.Width());
    const std::vector<Block> rows = RowBlocks(y1, y2, source.Height(), target.Height());
    TIEThreadPool::RunStripes(target.Height(), ThreadsFor(source), [&](int first, int end, int) {
        std::vector<int64_t> white(columns.size());
        for (int y = first; y < end; ++y) {
            const Block block = rows[size_t(y)];
            std::fill(white.begin(), white.end(), 0);
            for (int row = block.first; row <= block.last; ++row)
                for (size_t x = 0; x < columns.size(); ++x)
                    white[x] += CountBits(source.Scanline(row), columns[x]);
            TRGB* out = target.Scanline<TRGB>(y);
            for (size_t x = 0; x < columns.size(); ++x) {
                const int64_t pixels = int64_t(columns[x].last - columns[x].first + 1) * (block.last - block.first + 1);
                const auto level = uint8_t(255 * white[x] / std::max<int64_t>(pixels, 1));
                out[x] = { level, level, level };
            }
        }
    });
}
