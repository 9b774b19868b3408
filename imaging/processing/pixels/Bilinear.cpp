#include "imaging/processing/pixels/Bilinear.h"

#include "imaging/processing/pixels/PixelMaps.h"

#include <vector>

namespace {

template <int Channels> void MixFourPixels(const TIEBitmap& source, const TIEPlace& place, uint8_t* out)
{
    static constexpr uint8_t Outside[Channels] = {};
    const bool hasRight = place.X + 1 < source.Width(), hasBelow = place.Y + 1 < source.Height();
    const uint8_t* a = source.Scanline(place.Y) + size_t(place.X) * Channels;
    const uint8_t* b = hasRight ? a + Channels : Outside;
    const uint8_t* c = hasBelow ? a + source.RowLen() : Outside;
    const uint8_t* d = hasRight && hasBelow ? c + Channels : Outside;
#pragma GCC unroll 4
    for (int i = 0; i < Channels; ++i) {
        const double top = a[i] + (b[i] - a[i]) * place.Across, bottom = c[i] + (d[i] - c[i]) * place.Across;
        out[i] = uint8_t(top + (bottom - top) * place.Down + 0.5);
    }
}

template <int Channels> void SampleRow(const TIEBitmap& source, const TIEPlace* places, uint8_t* out, int width)
{
    for (int x = 0; x < width; ++x, out += Channels) {
        if (places[x].X >= 0)
            MixFourPixels<Channels>(source, places[x], out);
        else
            std::fill_n(out, Channels, 0);
    }
}

// Mixes the colours again, each weighed by its alpha. Where nothing can be seen they stay.
void WeighColors(const TIEBitmap& source, const TIEPlace* places, TIEBitmap& result, int y)
{
    const TIEBitmap* const plane = source.AlphaLocation() == iaRGBA ? nullptr : source.AlphaChannelOpt();
    const size_t step = size_t(source.ChannelCount()), channels = std::min<size_t>(step, 3);
    uint8_t* out = result.Scanline(y);
    for (int i = 0; i < result.Width(); ++i, out += step) {
        const TIEPlace& place = places[i];
        double sums[3] = {}, weights = 0;
        for (int corner = 0; corner < 4 && place.X >= 0; ++corner) {
            const int x = place.X + corner % 2, row = place.Y + corner / 2;
            if (x >= source.Width() || row >= source.Height())
                continue;
            const uint8_t* pixel = source.Scanline(row) + size_t(x) * step;
            const double weight = (corner % 2 ? place.Across : 1 - place.Across)
                * (corner / 2 ? place.Down : 1 - place.Down) * (plane ? plane->Scanline(row)[x] : pixel[3]);
            for (size_t c = 0; c < channels; ++c)
                sums[c] += weight * pixel[c];
            weights += weight;
        }
        for (size_t c = 0; c < channels && weights > 0; ++c)
            out[c] = uint8_t(sums[c] / weights + 0.5);
    }
}

void SampleWithAlpha(const TIEBitmap& source, const TIEPlace* places, TIEBitmap& result, int y)
{
    const int channels = source.ChannelCount();
    const auto sample = channels == 1 ? SampleRow<1> : channels == 3 ? SampleRow<3> : SampleRow<4>;
    sample(source, places, result.Scanline(y), result.Width());
    if (source.AlphaChannelOpt() && result.AlphaChannelOpt())
        SampleWithAlpha(*source.AlphaChannelOpt(), places, *result.AlphaChannelOpt(), y);
}

} // namespace

TIEBitmap IESampleImage(const TIEBitmap& source, int width, int height, const TIEProgressEvent& onProgress,
    const std::function<void(int y, TIEPlace* places)>& findPlaces)
{
    TIEBitmap result = IEWorkBitmapLike(source, width, height);
    if (source.AlphaChannelOpt() && source.AlphaLocation() == iaAlphaChannel)
        result.AlphaChannel();
    const bool weighs = source.HasAlphaChannel(true);
    IEForStripes(TIEArea::Of(result), onProgress, [&](int first, int end, const TIERowDone& rowDone) {
        std::vector<TIEPlace> places(static_cast<size_t>(width));
        for (int y = first; y < end; ++y) {
            findPlaces(y, places.data());
            SampleWithAlpha(source, places.data(), result, y);
            if (weighs)
                WeighColors(source, places.data(), result, y);
            rowDone(y);
        }
    });
    if (TIEBitmap* alpha = result.AlphaChannelOpt())
        alpha->SyncFull();
    return result;
}
