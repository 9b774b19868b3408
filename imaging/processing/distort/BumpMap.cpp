#include "imaging/processing/distort/BumpMap.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/pixels/GrayPlane.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <cmath>
#include <vector>

namespace {

using TSquareTable = std::vector<TIELevelTable>; // 256 of them

template <typename Level> TSquareTable MakeSquareTable(const Level& level)
{
    TSquareTable table;
    for (int i = 0; i < 256; ++i)
        table.push_back(IEMakeLevelTable([&](int j) { return level(i, j); }));
    return table;
}

// By the two parts of the surface's normal; 128 faces the lamp.
TSquareTable LightTable()
{
    TSquareTable table = MakeSquareTable([](int i, int j) {
        const double x = (i - 128) / 128.0, y = (j - 128) / 128.0;
        return int(std::max(0.0, 1 - std::sqrt(x * x + y * y)) * 256);
    });
    table[128][128] = uint8_t((table[129][129] + table[127][127]) / 2);
    return table;
}

// By the light and the channel's own level.
TSquareTable LitLevels(int keptPercent, int lampLevel)
{
    return MakeSquareTable([=](int light, int level) {
        return IERound((255.0 * level * keptPercent + light * (100.0 - keptPercent) * lampLevel) / 25500);
    });
}

// The normal of a flat surface; far from the lamp it stops where no slope can bring it back into the table.
int FlatNormal(int at, int light, int reach)
{
    return 128 - std::clamp(IETrunc((double(at) - light) / reach * 128), -1024, 1024);
}

} // namespace

void IEBumpMapping(TIEBitmap& bitmap, int lightX, int lightY, int lampX, int lampY, int keptPercent, TRGB color,
    const TIEArea& area, const TIEProgressEvent& onProgress)
{
    if (!bitmap.CheckFormat_Exception(ie24RGB) || lampX == 0 || lampY == 0)
        return;
    static const TSquareTable Light = LightTable();
    const TSquareTable blue = LitLevels(keptPercent, color.b), green = LitLevels(keptPercent, color.g),
                       red = LitLevels(keptPercent, color.r);
    const TIEArea part = area.ClippedTo(bitmap);
    const TIEBitmap relief = IEGrayPlane(bitmap);
    std::vector<int> flatX;
    for (int x = 0; x < part.x2; ++x)
        flatX.push_back(FlatNormal(x, lightX, lampX));
    IEForRows(part, onProgress, [&, part](int y) {
        const uint8_t* above = relief.Scanline(std::max(y - 1, part.y1));
        const uint8_t* below = relief.Scanline(std::min(y + 1, part.y2 - 1));
        const uint8_t* level = relief.Scanline(y);
        const int flatY = FlatNormal(y, lightY, lampY);
        TRGB* row = bitmap.Scanline<TRGB>(y);
        for (int x = part.x1; x < part.x2; ++x) {
            const int slopeX = level[std::min(x + 1, part.x2 - 1)] - level[std::max(x - 1, part.x1)];
            const uint8_t light = Light[IELimit255(flatX[size_t(x)] + slopeX)][IELimit255(flatY + below[x] - above[x])];
            row[x] = { blue[light][row[x].b], green[light][row[x].g], red[light][row[x].r] };
        }
    });
}
