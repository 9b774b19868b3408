#include "imaging/processing/colour/ColorRanges.h"

#include "imaging/processing/pixels/PixelMaps.h"

TIEColorRange TIEColorRange::Around(TRGB color, int tolerance)
{
    const auto shifted = [color](int by) {
        return TRGB { IELimit255(color.b + by), IELimit255(color.g + by), IELimit255(color.r + by) };
    };
    tolerance = std::clamp(tolerance, -255, 255);
    return { shifted(-tolerance), shifted(tolerance) };
}

void IEColorRangeCast(
    TIEBitmap& bitmap, const TIEArea& area, TIEColorRange range, TRGB color, const TIEProgressEvent& onProgress)
{
    if (!bitmap.CheckFormat_Exception(IEColorFormats, 6060049))
        return;
    IEMapColors(bitmap, area, onProgress, [range, color](TRGB old) {
        const auto chosen = [cast = uint8_t(range.Contains(old) ? 255 : 0)](uint8_t level, uint8_t otherwise) {
            return uint8_t((level & cast) | (otherwise & ~cast));
        };
        return TRGB { chosen(color.b, old.b), chosen(color.g, old.g), chosen(color.r, old.r) };
    });
}

void IEIndexRangeCast(TIEBitmap& bitmap, const TIEArea& area, int low, int high, int newValue, int otherValue,
    const TIEProgressEvent& onProgress)
{
    if (!bitmap.CheckFormat_Exception({ ie8p, ie8g }, 6060149))
        return;
    const auto cast = [&](int i) { return i >= low && i <= high ? newValue : otherValue >= 0 ? otherValue : i; };
    IEMapLevels(bitmap, area, IEMakeLevelTable(cast), onProgress);
}

int IEMatchHSVRange(TIEBitmap& bitmap, const TIEArea& area, THSV low, THSV high, std::optional<TRGB> matchColor,
    std::optional<TRGB> nonMatchColor, const TIEProgressEvent& onProgress)
{
    std::atomic<int64_t> total = 0;
    IEForColorRows(bitmap, area, onProgress, [&](auto* pixels, int count, int) {
        std::vector<uint8_t> matches(static_cast<size_t>(count));
        IERunVectorised([=, out = matches.data()] {
            for (int x = 0; x < count; ++x) {
                const THSV c = IEToHSV({ pixels[x].b, pixels[x].g, pixels[x].r });
                const auto within = [](int value, int first, int last) {
                    return int(value >= first) & (value <= last);
                };
                out[x] = uint8_t(within(c.h, low.h, high.h) & within(c.s, low.s, high.s) & within(c.v, low.v, high.v));
            }
        });
        total += std::ranges::count(matches, 1);
        for (int x = 0; x < count; ++x)
            if (const std::optional<TRGB>& color = matches[size_t(x)] ? matchColor : nonMatchColor) {
                pixels[x].b = color->b;
                pixels[x].g = color->g;
                pixels[x].r = color->r;
            }
    });
    return int(std::min<int64_t>(total, INT32_MAX));
}
