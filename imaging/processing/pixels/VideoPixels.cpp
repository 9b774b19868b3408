#include "imaging/processing/pixels/VideoPixels.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/ColorModels.h"
#include "imaging/processing/pixels/Area.h"

#include <cstring>

namespace {

using Converter = TRGB (*)(int y, int u, int v);

TRGB StudioRange(int y, int u, int v)
{
    TRGB color;
    IEYCbCrToRGB(y, u, v, color);
    return color;
}

TRGB WholeNumbers(int y, int u, int v)
{
    const int c = 298 * (y - 16) + 128, d = u - 128, e = v - 128;
    return { IELimit255((c + 516 * d) / 256), IELimit255((c - 100 * d - 208 * e) / 256),
        IELimit255((c + 409 * e) / 256) };
}

// Full luminance, then the two planes of colour difference, smaller by `step` both ways.
struct PlanarLayout
{
    uint32_t code;
    int step;
    bool vFirst;
};

constexpr PlanarLayout PlanarLayouts[] = {
    { IEFourCC("I420"), 2, false },
    { IEFourCC("IYUV"), 2, false },
    { IEFourCC("YV12"), 2, true },
    { IEFourCC("YVU9"), 4, true },
};

// Groups of pixels: where each pixel of a group finds its three values.
struct PackedLayout
{
    uint32_t code;
    int bytes, pixels;
    int8_t y[8], u[8], v[8];
    Converter convert = StudioRange;
    bool fromBottom = false;
};

constexpr PackedLayout PackedLayouts[] = {
    { IEFourCC("YUY2"), 4, 2, { 0, 2 }, { 1, 1 }, { 3, 3 }, WholeNumbers },
    { IEFourCC("YUNV"), 4, 2, { 0, 2 }, { 1, 1 }, { 3, 3 }, WholeNumbers },
    { IEFourCC("UYVY"), 4, 2, { 1, 3 }, { 0, 0 }, { 2, 2 } },
    { IEFourCC("UYNV"), 4, 2, { 1, 3 }, { 0, 0 }, { 2, 2 } },
    { IEFourCC("cyuv"), 4, 2, { 1, 3 }, { 0, 0 }, { 2, 2 }, StudioRange, true },
    { IEFourCC("YVYU"), 4, 2, { 0, 2 }, { 3, 3 }, { 1, 1 } },
    { IEFourCC("Y211"), 4, 4, { 0, 0, 2, 2 }, { 1, 1, 1, 1 }, { 3, 3, 3, 3 } },
    { IEFourCC("Y41P"), 12, 8, { 1, 3, 5, 7, 8, 9, 10, 11 }, { 0, 0, 0, 0, 4, 4, 4, 4 }, { 2, 2, 2, 2, 6, 6, 6, 6 },
        StudioRange, true },
    { IEFourCC("IYU1"), 6, 4, { 1, 2, 4, 5 }, { 0, 0, 0, 0 }, { 3, 3, 3, 3 } },
    { IEFourCC("IYU2"), 3, 1, { 1 }, { 0 }, { 2 } },
};

constexpr uint32_t CLJR = IEFourCC("CLJR"); // one word for four pixels: 5 bits of luminance each, 6 of each difference

template <typename Layout, size_t Count> const Layout* Find(const Layout (&layouts)[Count], uint32_t code)
{
    const auto* found =
        std::find_if(std::begin(layouts), std::end(layouts), [code](const Layout& l) { return l.code == code; });
    return found == std::end(layouts) ? nullptr : found;
}

bool ReadPlanar(const PlanarLayout& layout, const uint8_t* data, size_t size, TIEBitmap& bitmap)
{
    const auto width = size_t(bitmap.Width()), height = size_t(bitmap.Height()), step = size_t(layout.step);
    const size_t smallWidth = width / step, smallHeight = height / step, plane = smallWidth * smallHeight;
    if (size < width * height + 2 * plane)
        return false;
    const uint8_t* first = data + width * height;
    const uint8_t* us = layout.vFirst ? first + plane : first;
    const uint8_t* vs = layout.vFirst ? first : first + plane;
    for (size_t y = 0; y < height; ++y) {
        TRGB* out = bitmap.Scanline<TRGB>(int(y));
        for (size_t x = 0; x < width; ++x) {
            // What is left over at the edges shares the last difference there is.
            const size_t at =
                plane == 0 ? 0 : std::min(y / step, smallHeight - 1) * smallWidth + std::min(x / step, smallWidth - 1);
            out[x] = StudioRange(data[y * width + x], plane ? us[at] : 128, plane ? vs[at] : 128);
        }
    }
    return true;
}

bool ReadPacked(const PackedLayout& layout, const uint8_t* data, size_t size, TIEBitmap& bitmap)
{
    const auto width = size_t(bitmap.Width()), pixels = size_t(layout.pixels);
    // Layouts of two pixels leave out the last one of an odd row.
    const size_t groups = pixels == 2 ? width / 2 : (width + pixels - 1) / pixels;
    const size_t rowBytes = groups * size_t(layout.bytes);
    if (size / size_t(bitmap.Height()) < rowBytes)
        return false;
    for (int y = 0; y < bitmap.Height(); ++y, data += rowBytes) {
        TRGB* out = bitmap.Scanline<TRGB>(layout.fromBottom ? bitmap.Height() - 1 - y : y);
        for (size_t x = 0; x < std::min(width, groups * pixels); ++x) {
            const uint8_t* group = data + x / pixels * size_t(layout.bytes);
            const size_t i = x % pixels;
            out[x] = layout.convert(group[layout.y[i]], group[layout.u[i]], group[layout.v[i]]);
        }
    }
    return true;
}

bool ReadCLJR(const uint8_t* data, size_t size, TIEBitmap& bitmap)
{
    const size_t rowBytes = (size_t(bitmap.Width()) + 3) / 4 * 4;
    if (size / size_t(bitmap.Height()) < rowBytes)
        return false;
    for (int y = 0; y < bitmap.Height(); ++y, data += rowBytes)
        for (int x = 0; x < bitmap.Width(); ++x) {
            uint32_t word;
            std::memcpy(&word, data + x / 4 * 4, 4);
            bitmap.Scanline<TRGB>(y)[x] =
                StudioRange(int(word >> (12 + 5 * (x % 4)) & 31), int(word >> 6 & 63), int(word & 63));
        }
    return true;
}

} // namespace

bool IEIsVideoLayout(uint32_t code)
{
    return code == CLJR || Find(PlanarLayouts, code) || Find(PackedLayouts, code);
}

bool IEReadVideoPixels(uint32_t code, QByteArrayView data, TIEBitmap& bitmap)
{
    const auto* bytes = reinterpret_cast<const uint8_t*>(data.data());
    const auto size = size_t(data.size());
    if (bitmap.IsEmpty() || bitmap.PixelFormat() != ie24RGB)
        return false;
    if (const PlanarLayout* planar = Find(PlanarLayouts, code))
        return ReadPlanar(*planar, bytes, size, bitmap);
    if (const PackedLayout* packed = Find(PackedLayouts, code))
        return ReadPacked(*packed, bytes, size, bitmap);
    return code == CLJR && ReadCLJR(bytes, size, bitmap);
}

bool IENV12ToBitmap(QByteArrayView data, TIEBitmap& bitmap, bool topDown, int stride)
{
    if (bitmap.IsEmpty() || bitmap.PixelFormat() != ie24RGB || (stride != 0 && stride < bitmap.Width()))
        return false;
    const auto width = size_t(bitmap.Width()), height = size_t(bitmap.Height()), size = size_t(data.size());
    const auto rowBytes = [stride](size_t used) { return stride ? size_t(stride) : (used + 3) / 4 * 4; };
    const size_t luminanceRow = rowBytes(width), pairsRow = rowBytes(width / 2 * 2);
    if (size < luminanceRow * height + pairsRow * (height / 2))
        return false;
    // An odd last column or row has differences of its own where the frame holds them, else its neighbour's.
    const size_t pairs = pairsRow / 2, pairRows = pairs ? (size - luminanceRow * height) / pairsRow : 0;
    const auto* bytes = reinterpret_cast<const uint8_t*>(data.data());
    static constexpr uint8_t Gray[] = { 128, 128 };
    IEForRows(TIEArea::Of(bitmap), {}, [&](int y) {
        const uint8_t* luminance = bytes + luminanceRow * size_t(y);
        const uint8_t* differences =
            pairRows ? bytes + luminanceRow * height + pairsRow * std::min(size_t(y / 2), pairRows - 1) : Gray;
        const size_t lastPair = pairRows ? pairs - 1 : 0;
        TRGB* out = bitmap.Scanline<TRGB>(topDown ? y : bitmap.Height() - 1 - y);
        for (size_t x = 0; x < width; ++x) {
            const uint8_t* pair = differences + 2 * std::min(x / 2, lastPair);
            out[x] = WholeNumbers(luminance[x], pair[0], pair[1]);
        }
    });
    return true;
}
