#include "imaging/processing/colour/MoveChannels.h"

#include "imaging/processing/pixels/PixelMaps.h"

namespace {

// `place` is the channel's position among the three levels of a pixel.
template <typename Level>
void Shift(TIEBitmap& bitmap, int dx, int dy, int place, int fillValue, const TIEProgressEvent& onProgress)
{
    const TIEArea all = TIEArea::Of(bitmap);
    const TIEBitmap source = IECopyOfArea(bitmap, all);
    const int width = all.x2;
    IEForRows(all, onProgress, [&, dx, width](int y) {
        const int sourceY = std::clamp(y - dy, 0, all.y2 - 1);
        const Level* from = source.Scanline<Level>(sourceY) + place;
        Level* to = bitmap.Scanline<Level>(y) + place;
        const bool uncovered = fillValue >= 0 && sourceY != y - dy;
        const int first = uncovered ? width : std::max(dx, 0), end = uncovered ? width : width + std::min(dx, 0);
        const Level left = fillValue < 0 ? from[0] : Level(fillValue);
        const Level right = fillValue < 0 ? from[3 * (width - 1)] : Level(fillValue);
        for (int x = 0; x < first; ++x)
            to[3 * x] = left;
        for (int x = first, shift = dx; x < end; ++x)
            to[3 * x] = from[3 * (x - shift)];
        for (int x = end; x < width; ++x)
            to[3 * x] = right;
    });
}

template <typename Pixel> void Reorder(TIEBitmap& bitmap, QStringView order, const TIEProgressEvent& onProgress)
{
    using Level = decltype(Pixel::r);
    const auto sourceOf = [](QChar letter) { // through masks, which vectors can do
        const auto mask = [&](char16_t wanted) { return Level(letter == wanted ? -1 : 0); };
        return [b = mask(u'B'), g = mask(u'G'), r = mask(u'R')](
                   Level blue, Level green, Level red) { return Level((blue & b) | (green & g) | (red & r)); };
    };
    IEForRows(TIEArea::Of(bitmap), onProgress, [&](int y) {
        IERunVectorised([pixels = bitmap.Scanline<Pixel>(y), width = bitmap.Width(), blue = sourceOf(order[0]),
                            green = sourceOf(order[1]), red = sourceOf(order[2])] {
            for (int x = 0; x < width; ++x) {
                const Level b = pixels[x].b, g = pixels[x].g, r = pixels[x].r;
                pixels[x].b = blue(b, g, r);
                pixels[x].g = green(b, g, r);
                pixels[x].r = red(b, g, r);
            }
        });
    });
}

} // namespace

void IEShiftChannel(
    TIEBitmap& bitmap, int offsetX, int offsetY, TIEChannel channel, int fillValue, const TIEProgressEvent& onProgress)
{
    if (!bitmap.CheckFormat_Exception({ ie24RGB, ie48RGB }, 6060112))
        return;
    const int dx = std::clamp(offsetX, -bitmap.Width(), bitmap.Width());
    const int dy = std::clamp(offsetY, -bitmap.Height(), bitmap.Height());
    const int fromRed = channel == iecRed ? 0 : channel == iecGreen ? 1 : 2;
    if (bitmap.PixelFormat() == ie48RGB)
        Shift<uint16_t>(bitmap, dx, dy, fromRed, fillValue, onProgress);
    else
        Shift<uint8_t>(bitmap, dx, dy, 2 - fromRed, fillValue, onProgress);
}

void IEReorderChannels(TIEBitmap& bitmap, QStringView order, const TIEProgressEvent& onProgress)
{
    const QString letters = order.left(3).toString().toUpper();
    const bool isOrder = letters.size() == 3
        && std::ranges::all_of(letters, [](QChar letter) { return QStringView(u"BGR0").contains(letter); });
    if (!bitmap.CheckFormat_Exception({ ie24RGB, ie32RGB, ie48RGB }, 6060119) || !isOrder)
        return;
    if (bitmap.PixelFormat() == ie24RGB)
        Reorder<TRGB>(bitmap, letters, onProgress);
    else if (bitmap.PixelFormat() == ie32RGB)
        Reorder<TRGBA>(bitmap, letters, onProgress);
    else
        Reorder<TRGB48>(bitmap, letters, onProgress);
}
