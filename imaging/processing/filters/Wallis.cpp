#include "imaging/processing/filters/Wallis.h"

#include "imaging/bitmap/HueModels.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <cmath>

namespace {

// Lightness is kept as the sum of the highest and the lowest channel, so that sums of it are exact in any order.
constexpr double White = 510;

TIEBitmap LightnessOf(const TIEBitmap& bitmap, const TIEArea& area)
{
    TIEBitmap plane = IEWorkBitmap(area.Width(), area.Height(), ie16g);
    IEForColorRows(bitmap, area, {}, [&](const auto* pixels, int count, int y) {
        IERunVectorised([=, out = plane.Scanline<uint16_t>(y - area.y1)] {
            for (int x = 0; x < count; ++x) {
                const uint8_t b = pixels[x].b, g = pixels[x].g, r = pixels[x].r;
                out[x] = uint16_t(IEHigher(b, IEHigher(g, r)) + IELower(b, IELower(g, r)));
            }
        });
    });
    return plane;
}

int Mirrored(int place, int size)
{
    return std::clamp(place < 0 ? -place - 1 : place >= size ? 2 * size - place - 1 : place, 0, size - 1);
}

int Reach(const TIEArea& area, int percent)
{
    const double side = std::min(area.Width(), area.Height());
    return std::max(21, IETrunc(side * std::min(percent, 1000) / 100)) / 2;
}

struct TSums
{
    double Levels = 0, Squares = 0;
};

// The sums over the window of each pixel of a row, moving down.
class TWindowSums
{
public:
    TWindowSums(const TIEBitmap& lightness, int reachX, int reachY, int row)
        : fLightness(lightness)
        , fReachX(reachX)
        , fReachY(reachY)
        , fRow(row)
        , fColumns(size_t(lightness.Width()))
        , fWindows(fColumns.size())
    {
        for (int y = row - reachY; y < row + reachY; ++y)
            AddRow(y, 1);
    }

    const TSums* NextRow()
    {
        AddRow(fRow + fReachY, 1);
        const int width = fLightness.Width();
        TSums window;
        const auto add = [&](int x, double sign) {
            const TSums column = fColumns[size_t(Mirrored(x, width))];
            window = { window.Levels + sign * column.Levels, window.Squares + sign * column.Squares };
        };
        for (int x = -fReachX; x < fReachX; ++x)
            add(x, 1);
        for (int x = 0; x < width; ++x) {
            add(x + fReachX, 1);
            fWindows[size_t(x)] = window;
            add(x - fReachX, -1);
        }
        AddRow(fRow++ - fReachY, -1);
        return fWindows.data();
    }

private:
    void AddRow(int y, double sign)
    {
        const auto* levels = fLightness.Scanline<uint16_t>(Mirrored(y, fLightness.Height()));
        for (size_t x = 0; x < fColumns.size(); ++x) {
            fColumns[x].Levels += sign * levels[x];
            fColumns[x].Squares += sign * levels[x] * levels[x];
        }
    }

    const TIEBitmap& fLightness;
    int fReachX, fReachY, fRow;
    std::vector<TSums> fColumns, fWindows;
};

template <typename Pixel>
void FilterRow(Pixel* pixels, int width, const TSums* sums, double size, const TIEWallisOptions& options)
{
    const double wantedMean = options.Mean / 100.0, wantedDeviation = options.StDev * 3.0 / 100;
    const double gain = options.InGain, edge = options.Edge / 100.0, limit = options.Limit * 6.0 / 100;
    const auto map = [=](auto color) {
        IERunVectorised([=] {
            for (int x = 0; x < width; ++x) {
                const double mean = sums[x].Levels / (White * size), squares = sums[x].Squares / (White * White * size);
                const double deviation = IELower(std::sqrt(squares - mean * mean + 1), limit);
                const double ratio = gain * wantedDeviation / (gain * deviation + wantedDeviation + 0.00001);
                const THSL old = IEToHSL({ pixels[x].b, pixels[x].g, pixels[x].r });
                const double lightness = (old.l - mean) * ratio + (edge * wantedMean + (1 - edge) * mean);
                const double l = IEWithin(lightness, 0.0, 1.0);
                const TRGB result = color(THSL { old.h, old.s * IEColorKept(old.l, l), l });
                pixels[x].b = result.b;
                pixels[x].g = result.g;
                pixels[x].r = result.r;
            }
        });
    };
    if (options.Thresholding)
        map([](THSL hsl) { return hsl.l > 0.5 ? TRGB { 255, 255, 255 } : TRGB(); });
    else
        map([](THSL hsl) { return IEFromHSL(hsl); });
}

} // namespace

void IEWallisFilter(
    TIEBitmap& bitmap, const TIEArea& area, const TIEWallisOptions& options, const TIEProgressEvent& onProgress)
{
    const TIEArea part = area.ClippedTo(bitmap);
    if (part.IsEmpty() || !bitmap.CheckFormat_Exception(IEColorFormats))
        return;
    const TIEBitmap lightness = LightnessOf(bitmap, part);
    const int reachX = Reach(part, options.WinWidth), reachY = Reach(part, options.WinHeight);
    const double size = (2.0 * reachX + 1) * (2 * reachY + 1);
    IEForStripes(part, onProgress, [&](int first, int end, const TIERowDone& rowDone) {
        TWindowSums sums(lightness, reachX, reachY, first - part.y1);
        for (int y = first; y < end; ++y) {
            if (bitmap.PixelFormat() == ie24RGB)
                FilterRow(bitmap.Scanline<TRGB>(y) + part.x1, part.Width(), sums.NextRow(), size, options);
            else
                FilterRow(bitmap.Scanline<TRGBA>(y) + part.x1, part.Width(), sums.NextRow(), size, options);
            rowDone(y);
        }
    });
}
