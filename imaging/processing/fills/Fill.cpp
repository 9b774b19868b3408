#include "imaging/processing/fills/Fill.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/pixels/ColorRows.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <cmath>
#include <vector>

namespace {

constexpr int BandRows = 16; // a multiple of the height of the dither pattern

double Weighted(double t, TIEWeighting weighting)
{
    switch (weighting) {
    case iewStartAndEnd:
        return t * t * (3 - 2 * t);
    case iewStart:
        return t * t;
    case iewEnd:
        return t * (2 - t);
    case iewMiddle:
        return 2 * t - t * t * (3 - 2 * t);
    default:
        return t;
    }
}

// The value at each of `count` places.
std::vector<uint8_t> Ramp(int start, int end, int count, TIEWeighting weighting)
{
    std::vector<uint8_t> values(static_cast<size_t>(count));
    for (int i = 0; i < count; ++i)
        values[size_t(i)] =
            IELimit255(IERound(start + (end - start) * Weighted(i / std::max(count - 1.0, 1.0), weighting)));
    return values;
}

} // namespace

void IEFillRectColor(TIEBitmap& bitmap, int x1, int y1, int x2, int y2, TRGB color, const TIEProgressEvent& onProgress)
{
    const TIEArea area = TIEArea { x1, y1, x2, y2 }.ClippedTo(bitmap);
    if (area.IsEmpty())
        return;
    const TColor value = bitmap.PixelFormat() != ie1g ? TRGB2TColor(color) : color.r != 0 ? clWhite : clBlack;
    if (bitmap.PixelFormat() == ie8p && area.Width() == bitmap.Width() && area.Height() == bitmap.Height())
        return bitmap.Fill(value); // also makes room in a full palette
    TIEBitmap row(area.Width(), 1, bitmap.PixelFormat());
    if (row.IsEmpty())
        IERaiseNoMemory();
    bitmap.CopyPaletteTo(row);
    row.FillRect(0, 0, area.Width() - 1, 0, value);
    row.CopyPaletteTo(bitmap);
    IEForRows(area, onProgress, [&](int y) { row.CopyRectTo(bitmap, 0, 0, area.x1, y, area.Width(), 1, false); });
}

void IEGradientFillRect(TIEBitmap& bitmap, const TIEArea& wanted, TColor start, TColor end, TIEGradientDir direction,
    TIEWeighting weighting)
{
    const TIEArea area = wanted.ClippedTo(bitmap);
    if (area.IsEmpty())
        return;
    const bool across = direction == gdHorizontal;
    const int count = across ? area.Width() : area.Height();
    const TRGB from = IEResolvedRGB(start), to = IEResolvedRGB(end);
    const std::vector<uint8_t> blue = Ramp(from.b, to.b, count, weighting),
                               green = Ramp(from.g, to.g, count, weighting), red = Ramp(from.r, to.r, count, weighting);
    TIEBitmap band(area.Width(), BandRows);
    if (band.IsEmpty())
        IERaiseNoMemory();
    for (int top = 0; top < area.Height(); top += BandRows) {
        const int rows = std::min(BandRows, area.Height() - top);
        for (int y = 0; y < rows && (top == 0 || !across); ++y) {
            TRGB* out = band.Scanline<TRGB>(y);
            for (int x = 0; x < area.Width(); ++x) {
                const auto at = size_t(across ? x : top + y);
                out[x] = { blue[at], green[at], red[at] };
            }
        }
        band.CopyRectTo(bitmap, 0, 0, area.x1, area.y1 + top, area.Width(), rows, false);
    }
}

void IEAlphaGradientRect(
    TIEBitmap& bitmap, const TIEArea& wanted, int start, int end, TIEGradientDir direction, TIEWeighting weighting)
{
    const TIEArea area = wanted.ClippedTo(bitmap);
    if (area.IsEmpty())
        return;
    const bool across = direction == gdHorizontal;
    const std::vector<uint8_t> values = Ramp(start, end, across ? area.Width() : area.Height(), weighting);
    std::vector<uint8_t> row(size_t(bitmap.Width()));
    for (int y = area.y1; y < area.y2; ++y) {
        bitmap.CopyAlphaRow(y, row.data());
        if (across)
            std::ranges::copy(values, row.begin() + area.x1);
        else
            std::fill_n(row.begin() + area.x1, area.Width(), values[size_t(y - area.y1)]);
        bitmap.SetAlphaRow(y, row.data());
    }
}
