#include "imaging/processing/tone/ToneTables.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <cmath>
#include <numbers>

namespace {

int In256ths(int percentMore)
{
    return IETrunc((percentMore / 100.0 + 1) * 256);
}

TIELevelTable BrightnessAndContrast(int brightness, int contrast)
{
    constexpr int Pivot = 170;
    const double slope = contrast > 0 ? 1 / std::cos((contrast == 100 ? 99 : contrast) * std::numbers::pi / 200)
                                      : std::cos(contrast * 0.015708);
    const int64_t gain = In256ths(brightness);
    return IEMakeLevelTable([&](int level) {
        const auto brightened = int(std::clamp<int64_t>((gain * (level - 1) + 256) / 256, 0, 255));
        return IERound((brightened - Pivot) * slope + Pivot);
    });
}

// What is added to each level: a tent over the range.
std::array<double, 256> TentOf(int low, int high, int change)
{
    std::array<double, 256> tent = {};
    const int middle = (low + high) / 2;
    const double step = double(change) / (middle - low);
    double height = 0;
    for (int level = low; level <= high; ++level)
        tent[size_t(level)] = height += level <= middle ? step : -step;
    return tent;
}

} // namespace

void IEContrastAboutMidpoint(TIEBitmap& bitmap, const TIEArea& area, int change, int midpoint, TIEChannels channels,
    const TIEProgressEvent& onProgress)
{
    if (!bitmap.CheckFormat_Exception(IEColorFormats, 6060121) || change == 0 || !channels)
        return;
    const double amount = std::clamp(change, -255, 255);
    const double factor = amount > 0 ? amount / 50 + 1 : 1 / (5 - (amount + 100) / 25);
    const int pivot = std::clamp(midpoint, -100, 100) + 100;
    IEMapLevels(bitmap, area, IEMakeLevelTable([&](int level) { return IETrunc((level - pivot) * factor + pivot); }),
        onProgress, channels);
}

void IEAdjustBrightnessContrastSaturation(TIEBitmap& bitmap, const TIEArea& area, int brightness, int contrast,
    int saturation, const TIEProgressEvent& onProgress)
{
    if (!bitmap.CheckFormat_Exception(IEColorFormats, 6060116))
        return;
    const int gain = std::clamp(In256ths(saturation), 0, 65535);
    IEMapColors(bitmap, area, {}, [gain](TRGB color) {
        const auto scaled = [&](int level) { return ((level + 1) * gain) >> 8; };
        const int mean = uint16_t(color.r + color.g + color.b) / uint16_t(3), base = mean - scaled(mean);
        return TRGB { IELimit255(base + scaled(color.b)), IELimit255(base + scaled(color.g)),
            IELimit255(base + scaled(color.r)) };
    });
    IEMapLevels(bitmap, area, BrightnessAndContrast(brightness, contrast), onProgress);
}

void IEIntensityInRange(TIEBitmap& bitmap, const TIEArea& area, int loLimit, int hiLimit, int change, bool byAverage,
    TIEChannels channels, const TIEProgressEvent& onProgress)
{
    const int low = IELimit255(loLimit), high = IELimit255(hiLimit);
    if (!bitmap.CheckFormat_Exception(IEColorFormats, 6060120) || high - low < 2 || change == 0 || !channels)
        return;
    const std::array<double, 256> tent = TentOf(low, high, change);
    if (!byAverage) {
        IEMapLevels(bitmap, area, IEMakeLevelTable([&](int level) { return IETrunc(level + tent[size_t(level)]); }),
            onProgress, channels);
        return;
    }
    std::array<int, 3 * 255 + 1> added; // by the sum of the channels
    for (size_t sum = 0; sum < added.size(); ++sum)
        added[sum] = std::clamp(IETrunc(tent[sum / 3]), -255, 255);
    std::array<uint8_t, 3 * 255 + 1> limits; // looking up is faster here than comparing
    for (size_t i = 0; i < limits.size(); ++i)
        limits[i] = IELimit255(int(i) - 255);
    const auto maskOf = [&](TIEChannel channel) { return ptrdiff_t(channels & channel ? -1 : 0); };
    IEMapColors(bitmap, area, onProgress,
        [&added, limited = &limits[255], blue = maskOf(iecBlue), green = maskOf(iecGreen), red = maskOf(iecRed)](
            TRGB color) {
            const ptrdiff_t more = added[size_t(color.r + color.g + color.b)];
            return TRGB { limited[color.b + (more & blue)], limited[color.g + (more & green)],
                limited[color.r + (more & red)] };
        });
}
