#include "imaging/bitmap/Quantize.h"

#include "imaging/bitmap/Bitmap.h"

// A fixed cube of 6 x 6 x 6 colours.
void IEReduceToPalette(const TIEBitmap& source, TIEBitmap& target)
{
    std::array<TRGB, 216> colors;
    for (int i = 0; i < 216; ++i)
        colors[size_t(i)] = { uint8_t(i % 6 * 51), uint8_t(i / 6 % 6 * 51), uint8_t(i / 36 * 51) };
    target.SetPalette(colors);
    auto level = [](int v) { return (v + 25) / 51; };
    for (int y = 0; y < source.Height(); ++y)
        for (int x = 0; x < source.Width(); ++x) {
            const TRGB c = source.Scanline<TRGB>(y)[x];
            target.Scanline(y)[x] = uint8_t(level(c.r) * 36 + level(c.g) * 6 + level(c.b));
        }
}
