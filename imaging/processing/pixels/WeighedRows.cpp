#include "imaging/processing/pixels/WeighedRows.h"

#include "imaging/bitmap/HueModels.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <vector>

namespace {

template <typename Sample, size_t Step> void Read(const void* pixels, const uint8_t* alpha, float* row, int width)
{
    constexpr size_t Second = Step > 1 ? 1 : 0, Third = Step > 1 ? 2 : 0;
    IERunVectorised([=, levels = static_cast<const Sample*>(pixels)] {
        for (int x = 0; x < width; ++x) {
            const float weight = float(alpha[x]) * (1.0F / 255);
            const Sample* pixel = levels + size_t(x) * Step;
            row[4 * x] = pixel[0] * weight;
            row[4 * x + 1] = pixel[Second] * weight;
            row[4 * x + 2] = pixel[Third] * weight;
            row[4 * x + 3] = weight;
        }
    });
}

template <typename Sample> void Write(const float* row, Sample* levels, size_t step, int count)
{
    constexpr float Highest = Sample(-1);
    for (int x = 0; x < count; ++x, row += 4, levels += step) {
        if (!(row[3] > 0))
            continue;
        const float whole = 1 / row[3];
        for (size_t c = 0; c < std::min<size_t>(step, 3); ++c)
            levels[c] = Sample(int(IEWithin(row[c] * whole + 0.5F, 0.0F, Highest)));
    }
}

} // namespace

void IEReadWeighedRow(const TIEBitmap& bitmap, int y, float* row)
{
    const int width = bitmap.Width();
    std::vector<uint8_t> alpha(size_t(width), 255);
    bitmap.CopyAlphaRow(y, alpha.data());
    const auto read = [&](auto function) { function(bitmap.Scanline(y), alpha.data(), row, width); };
    switch (bitmap.PixelFormat()) {
    case ie8g:
        return read(Read<uint8_t, 1>);
    case ie24RGB:
        return read(Read<uint8_t, 3>);
    case ie32RGB:
        return read(Read<uint8_t, 4>);
    case ie16g:
        return read(Read<uint16_t, 1>);
    case ie48RGB:
        return read(Read<uint16_t, 3>);
    default:
        std::vector<TRGB> colors(static_cast<size_t>(width));
        bitmap.CopyColorRow(y, colors.data());
        Read<uint8_t, 3>(colors.data(), alpha.data(), row, width);
    }
}

void IEWriteWeighedRow(const float* row, TIEBitmap& bitmap, int y, int first, int count)
{
    const size_t step = size_t(bitmap.ChannelCount()), at = size_t(first) * step;
    if (bitmap.PixelFormat() == ie48RGB || bitmap.PixelFormat() == ie16g)
        Write(row, bitmap.Scanline<uint16_t>(y) + at, step, count);
    else
        Write(row, bitmap.Scanline(y) + at, step, count);
}
