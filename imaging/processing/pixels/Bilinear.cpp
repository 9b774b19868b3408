#include "imaging/processing/pixels/Bilinear.h"

#include "imaging/processing/pixels/PixelMaps.h"

#include <vector>

namespace {

template <int Channels> void MixFourPixels(const TIEBitmap& source, const TIEPlace& place, uint8_t* out)
{
    static constexpr uint8_t Outside[Channels] = {};
    constexpr double RoundingSlack = 1e-6; // a whole number must not be cut to the one below
    const bool hasRight = place.X + 1 < source.Width(), hasBelow = place.Y + 1 < source.Height();
    const uint8_t* a = source.Scanline(place.Y) + size_t(place.X) * Channels;
    const uint8_t* b = hasRight ? a + Channels : Outside;
    const uint8_t* c = hasBelow ? a + source.RowLen() : Outside;
    const uint8_t* d = hasRight && hasBelow ? c + Channels : Outside;
#pragma GCC unroll 4
    for (int i = 0; i < Channels; ++i) {
        const double top = a[i] + (b[i] - a[i]) * place.Across, bottom = c[i] + (d[i] - c[i]) * place.Across;
        out[i] = uint8_t(top + (bottom - top) * place.Down + RoundingSlack);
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
    IEForStripes(TIEArea::Of(result), onProgress, [&](int first, int end, const TIERowDone& rowDone) {
        std::vector<TIEPlace> places(static_cast<size_t>(width));
        for (int y = first; y < end; ++y) {
            findPlaces(y, places.data());
            SampleWithAlpha(source, places.data(), result, y);
            rowDone(y);
        }
    });
    if (TIEBitmap* alpha = result.AlphaChannelOpt())
        alpha->SyncFull();
    return result;
}
