#include "imaging/processing/resample/ProjectResample.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/processing/pixels/BitRows.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <cstring>
#include <vector>

namespace {

// Marks the pixels of a row that have the winning colour.
void FindWinners(const TIEBitmap& source, int y, bool whiteWins, std::vector<uint8_t>& wins)
{
    if (source.PixelFormat() == ie1g) {
        const uint8_t* bits = source.Scanline(y);
        for (size_t x = 0; x < wins.size(); ++x)
            wins[x] |= uint8_t(IEGetBit(bits, x) == whiteWins);
        return;
    }
    const TRGB* colors = source.Scanline<TRGB>(y);
    for (size_t x = 0; x < wins.size(); ++x) {
        const TRGB c = colors[x];
        wins[x] |= uint8_t(whiteWins ? c.r > 128 && c.g > 128 && c.b > 128 : c.r < 128 && c.g < 128 && c.b < 128);
    }
}

// Destination pixel i covers the source pixels from border i - 1 to border i, both included.
std::vector<int> BlockBorders(int sourceSize, int targetSize)
{
    const double ratio = double(sourceSize) / targetSize;
    std::vector<int> borders(static_cast<size_t>(targetSize));
    for (int i = 0; i < targetSize; ++i)
        borders[size_t(i)] = std::min(int(ratio * i), sourceSize - 1);
    return borders;
}

} // namespace

void IEProjectResample(const TIEBitmap& source, TIEBitmap& target, bool whiteWins, const TIEProgressEvent& onProgress)
{
    if (source.IsEmpty() || target.IsEmpty()
        || !source.CheckFormat_Exception({ ie1g, ie24RGB }, source.PixelFormat() == ie1g ? 6060017 : 6060018, true))
        return;
    IECheckMemory(target.PixelFormat() == ie1g || target.Allocate(target.Width(), target.Height(), ie1g));
    const std::vector<int> columns = BlockBorders(source.Width(), target.Width());
    const std::vector<int> rows = BlockBorders(source.Height(), target.Height());
    std::vector<uint8_t> wins(static_cast<size_t>(source.Width()));
    TProgressRec progress;
    progress.OnProgress = onProgress;
    progress.Start(target.Height());
    for (size_t y = 0; y < rows.size(); ++y) {
        TIEWorkListener::Ask();
        std::fill(wins.begin(), wins.end(), 0);
        for (int sourceRow = rows[y > 0 ? y - 1 : 0]; sourceRow <= rows[y]; ++sourceRow)
            FindWinners(source, sourceRow, whiteWins, wins);
        uint8_t* bits = target.Scanline(int(y));
        std::memset(bits, whiteWins ? 0 : 255, target.RowLen());
        for (size_t x = 0; x < columns.size(); ++x) {
            const uint8_t* block = wins.data() + columns[x > 0 ? x - 1 : 0];
            if (std::memchr(block, 1, size_t(wins.data() + columns[x] + 1 - block)))
                IESetBit(bits, x, whiteWins);
        }
        progress.Step(int(y) + 1);
    }
}
