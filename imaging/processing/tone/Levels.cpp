#include "imaging/processing/tone/Levels.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <cmath>

namespace {

using TChannel = uint8_t TRGB::*;

// `level(channel, i)` answers what level i of that channel becomes.
template <typename Level>
void MapChannels(TIEBitmap& bitmap, const TIEArea& area, const TIEProgressEvent& onProgress, const Level& level)
{
    const auto table = [&](TChannel channel) { return IEMakeLevelTable([&](int i) { return level(channel, i); }); };
    IEMapLevels(bitmap, area, table(&TRGB::r), table(&TRGB::g), table(&TRGB::b), onProgress);
}

int Gamma(int level, double white, double gamma)
{
    return std::clamp(IERound(white * std::pow(level / white, 1 / gamma)), 0, int(white));
}

double MidToneExponent(int midTone)
{
    const double share = 2.0 * midTone / 255;
    return 1 / (midTone < 128 ? std::min(9.99, (1 - share) * 9 + 1) : std::max(0.01, 1 - (share - 1)));
}

} // namespace

void IEIntensityRGBAll(
    TIEBitmap& bitmap, const TIEArea& area, int red, int green, int blue, const TIEProgressEvent& onProgress)
{
    const auto table = [](int shift) { return IEMakeLevelTable([=](int i) { return i + std::min(shift, 255); }); };
    IEMapLevels(bitmap, area, table(red), table(green), table(blue), onProgress);
}

void IEContrast(TIEBitmap& bitmap, const TIEArea& area, double amount, TRGB centre, const TIEProgressEvent& onProgress)
{
    const double factor = amount >= 0 ? amount / 10 + 1 : 1 - std::sqrt(-amount) / 10;
    MapChannels(bitmap, area, onProgress,
        [&](TChannel channel, int i) { return IERound(centre.*channel + (i - centre.*channel) * factor); });
}

void IEThreshold(TIEBitmap& bitmap, const TIEArea& area, TRGB downLimit, TRGB upLimit, TRGB downValue, TRGB upValue,
    const TIEProgressEvent& onProgress)
{
    if (downLimit == TRGB() && upLimit == TRGB { 255, 255, 255 })
        return;
    MapChannels(bitmap, area, onProgress, [&](TChannel channel, int i) {
        return i <= downLimit.*channel ? downValue.*channel : i > upLimit.*channel ? upValue.*channel : i;
    });
}

void IEThreshold2(
    TIEBitmap& bitmap, const TIEArea& area, int low, int high, TIEChannels channels, const TIEProgressEvent& onProgress)
{
    if (!channels || !bitmap.CheckFormat_Exception(IEColorFormats))
        return;
    const auto divisor = [](int threshold) { return 255.0 / (threshold == 0 ? 1 : threshold); };
    const TIELevelTable table = IEMakeLevelTable([&](int i) {
        const int lifted = IELimit255(IETrunc(i + (255 - i) / divisor(low)));
        return lifted > low ? uint8_t(IETrunc(lifted / divisor(high))) : lifted;
    });
    IEMapLevels(bitmap, area, table, onProgress, channels);
}

void IEHistEqualize(TIEBitmap& bitmap, const TIEArea& area, TRGB low, TRGB high, const TIEProgressEvent& onProgress)
{
    for (const TChannel channel : { &TRGB::r, &TRGB::g, &TRGB::b })
        high.*channel = std::max<uint8_t>(high.*channel, 1);
    if (high == low)
        return;
    MapChannels(bitmap, area, onProgress, [&](TChannel channel, int i) {
        const double range = std::max(255 - low.*channel, 1);
        const double stretched = IELimit255(IERound((i - low.*channel) / range * 255));
        return IERound(stretched / high.*channel * 255);
    });
}

void IEAdjustLevels(TIEBitmap& bitmap, const TIEArea& area, const TIELevels& levels, const TIEProgressEvent& onProgress)
{
    if (levels.Shadow == levels.Highlight)
        return;
    const double shadow = levels.Shadow, outShadow = levels.OutShadow;
    MapChannels(bitmap, area, onProgress, [&](TChannel, int i) {
        double level = (i - shadow) / (levels.Highlight - shadow) * 255;
        if (levels.MidTone != 128)
            level = std::pow(std::max(level, 0.0) / 255, MidToneExponent(levels.MidTone)) * 255;
        return IERound(level / 255 * (levels.OutHighlight - outShadow) + outShadow);
    });
}

void IEGammaCorrect8(
    TIEBitmap& bitmap, const TIEArea& area, double gamma, TIEChannels channels, const TIEProgressEvent& onProgress)
{
    if (channels && bitmap.CheckFormat_Exception(IEColorFormats))
        IEMapLevels(bitmap, area, IEMakeLevelTable([=](int i) { return Gamma(i, 255, gamma); }), onProgress, channels);
}

void IEGammaCorrect16(
    TIEBitmap& bitmap, const TIEArea& area, double gamma, TIEChannels channels, const TIEProgressEvent& onProgress)
{
    if (!bitmap.CheckFormat_Exception({ ie48RGB }))
        return;
    std::vector<uint16_t> table(65536);
    for (size_t i = 0; i < table.size(); ++i)
        table[i] = uint16_t(Gamma(int(i), 65535, gamma));
    const auto mapped = [&](uint16_t level, TIEChannel channel) { return channels & channel ? table[level] : level; };
    const TIEArea part = area.ClippedTo(bitmap);
    IEForRows(part, onProgress, [&](int row) {
        for (TRGB48& pixel : std::span(bitmap.Scanline<TRGB48>(row) + part.x1, size_t(part.Width())))
            pixel = { mapped(pixel.r, iecRed), mapped(pixel.g, iecGreen), mapped(pixel.b, iecBlue) };
    });
}
