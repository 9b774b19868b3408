#include "imaging/processing/enhance/MatchColors.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/geometry/ContentBounds.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <cmath>
#include <mutex>
#include <numeric>

namespace {

constexpr int DarkestContent = 17;

// For each level, which part of the pixels is no lighter, from 0 to 255.
using TRanks = std::array<double, 256>;

struct TChannelRanks
{
    TRanks Red = {}, Green = {}, Blue = {};
};

template <typename Pixel> TChannelRanks RanksOf(const TIEBitmap& bitmap)
{
    constexpr int Shift = 8 * sizeof(Pixel::r) - 8;
    TChannelRanks ranks;
    std::mutex mutex;
    IEForRows(TIEArea::Of(bitmap), {}, [&](int y) {
        std::array<int, 256> red = {}, green = {}, blue = {};
        for (const Pixel& pixel : std::span(bitmap.Scanline<Pixel>(y), size_t(bitmap.Width()))) {
            ++red[pixel.r >> Shift];
            ++green[pixel.g >> Shift];
            ++blue[pixel.b >> Shift];
        }
        const std::lock_guard lock(mutex);
        for (const auto& [sums, counts] :
            { std::pair(&ranks.Red, &red), { &ranks.Green, &green }, { &ranks.Blue, &blue } })
            std::ranges::transform(*sums, *counts, sums->begin(), std::plus());
    });
    for (TRanks* channel : { &ranks.Red, &ranks.Green, &ranks.Blue }) {
        std::partial_sum(channel->begin(), channel->end(), channel->begin());
        for (double& rank : *channel)
            rank = rank * 255 / (double(bitmap.Width()) * bitmap.Height());
    }
    return ranks;
}

// Each level goes to the lowest of the reference's levels whose rank is nearest to its own.
TIELevelTable Matched(const TRanks& own, const TRanks& reference)
{
    return IEMakeLevelTable([&](int level) {
        const auto distance = [rank = IETrunc(own[size_t(level)])](double other) { return std::abs(rank - other); };
        return int(std::ranges::min_element(reference, {}, distance) - reference.begin());
    });
}

bool CropToContent(TIEBitmap& reference, double aspect)
{
    const int band = (reference.Height() - IETrunc(reference.Width() / aspect)) / 2;
    if (band > 0
        && (2 * band >= reference.Height()
            || !reference.Crop(0, band, reference.Width() - 1, reference.Height() - band - 1)))
        return false;
    const QRect content = IEAutoCropRect(reference, DarkestContent - 1, {});
    return content.width() > 1 && content.height() > 1
        && reference.Crop(content.left(), content.top(), content.right(), content.bottom(), clWhite);
}

} // namespace

void IEMatchColorsTo(TIEBitmap& reference, TIEBitmap& target)
{
    if (!reference.CheckFormat_Exception(ie24RGB, 6060103) || !target.CheckFormat({ ie24RGB, ie32RGB, ie48RGB }, false)
        || reference.IsEmpty() || target.IsEmpty()
        || !CropToContent(reference, double(target.Width()) / target.Height()))
        return;
    const TChannelRanks wanted = RanksOf<TRGB>(reference);
    if (std::min({ wanted.Red[DarkestContent - 1], wanted.Green[DarkestContent - 1], wanted.Blue[DarkestContent - 1] })
        == 255)
        return;
    const TIEPixelFormat format = target.PixelFormat();
    const TChannelRanks own = format == ie24RGB ? RanksOf<TRGB>(target)
        : format == ie32RGB                     ? RanksOf<TRGBA>(target)
                                                : RanksOf<TRGB48>(target);
    const TIELevelTable red = Matched(own.Red, wanted.Red), green = Matched(own.Green, wanted.Green),
                        blue = Matched(own.Blue, wanted.Blue);
    if (format != ie48RGB) {
        IEMapLevels(target, TIEArea::Of(target), red, green, blue, {});
        return;
    }
    IEForRows(TIEArea::Of(target), {}, [&](int y) {
        for (TRGB48& pixel : std::span(target.Scanline<TRGB48>(y), size_t(target.Width())))
            pixel = { uint16_t(red[pixel.r >> 8] * 257), uint16_t(green[pixel.g >> 8] * 257),
                uint16_t(blue[pixel.b >> 8] * 257) };
    });
}
