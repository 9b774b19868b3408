// Drawing one bitmap onto another with its alpha.
#include "imaging/bitmap/Bitmap.h"

#include "imaging/bitmap/Blend.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/NoMemory.h"
#include "imaging/bitmap/ThreadPool.h"
#include "imaging/bitmap/Vectorise.h"

#include <vector>

namespace {

int Scaled(int value, int by)
{
    return (value * by + 127) / 255;
}

// Over a background that is opaque.
IE_VECTORISED void MixRow(const TRGB* colors, const uint8_t* alpha, TRGB* target, int count)
{
    for (int x = 0; x < count; ++x) {
        const int a = alpha[x], rest = 255 - a;
        target[x] = { uint8_t((colors[x].b * a + target[x].b * rest + 127) / 255),
            uint8_t((colors[x].g * a + target[x].g * rest + 127) / 255),
            uint8_t((colors[x].r * a + target[x].r * rest + 127) / 255) };
    }
}

// Over a background with an alpha of its own. Where there was nothing, the plain colour counts and not the blended one.
void MixRow(const TRGB* plain, const TRGB* blended, const uint8_t* alpha, TRGB* target, uint8_t* targetAlpha, int count)
{
    for (int x = 0; x < count; ++x) {
        const int over = alpha[x], under = targetAlpha[x];
        if (over == 0)
            continue;
        const int visible = 255 * over + under * (255 - over); // the new alpha, times 255
        const auto mixed = [&](int p, int b, int t) {
            const int color = p * (255 - under) + b * under; // times 255
            return uint8_t((int64_t(color) * over + int64_t(t) * under * (255 - over) + visible / 2) / visible);
        };
        target[x] = { mixed(plain[x].b, blended[x].b, target[x].b), mixed(plain[x].g, blended[x].g, target[x].g),
            mixed(plain[x].r, blended[x].r, target[x].r) };
        targetAlpha[x] = uint8_t((visible + 127) / 255);
    }
}

} // namespace

void TIEBitmap::MergeWithAlpha(const TIEBitmap& source, int x, int y, int transparency, TIERenderOperation operation)
{
    const int left = std::max(0, -x), top = std::max(0, -y);
    const int width = int(std::min<int64_t>(source.fWidth, int64_t(fWidth) - x)) - left;
    const int height = int(std::min<int64_t>(source.fHeight, int64_t(fHeight) - y)) - top;
    transparency = std::clamp(transparency, 0, 255);
    if (width <= 0 || height <= 0 || transparency == 0)
        return;
    x += left;
    y += top;

    TIEBitmap part; // what is drawn on, where the colours of this bitmap can't be reached in place
    if (fFormat != ie24RGB) {
        if (!part.Allocate(width, height, ie24RGB))
            throw EIENoMemory();
        CopyRectTo(part, x, y, 0, 0, width, height, false);
    }
    const bool opaque = transparency == 255 && !source.HasAlphaChannel();
    const bool withAlpha = HasAlphaChannel(true);

    TIEThreadPool::RunStripes(
        height, IEGlobalSettings().ImageProcThreads(int64_t(width) * height), [&](int first, int end, int) {
            std::vector<TRGB> sourceRow(size_t(source.fWidth)), blended(static_cast<size_t>(width));
            std::vector<uint8_t> sourceAlpha(size_t(source.fWidth)), alpha(static_cast<size_t>(fWidth));
            for (int row = first; row < end; ++row) {
                TRGB* target = fFormat == ie24RGB ? Scanline<TRGB>(y + row) + x : part.Scanline<TRGB>(row);
                const TRGB* colors = source.Scanline<TRGB>(top + row) + left;
                if (source.fFormat != ie24RGB) {
                    source.CopyColorRow(top + row, sourceRow.data());
                    colors = sourceRow.data() + left;
                }
                if (opaque && !withAlpha) {
                    IEBlendRow(colors, target, width, operation, y + row);
                    continue;
                }
                source.CopyAlphaRow(top + row, sourceAlpha.data());
                if (transparency < 255) {
                    for (uint8_t& value : sourceAlpha)
                        value = uint8_t(Scaled(value, transparency));
                }
                std::copy_n(target, width, blended.data());
                IEBlendRow(colors, blended.data(), width, operation, y + row);
                if (withAlpha) {
                    CopyAlphaRow(y + row, alpha.data());
                    MixRow(colors, blended.data(), sourceAlpha.data() + left, target, alpha.data() + x, width);
                    SetAlphaRow(y + row, alpha.data());
                } else {
                    MixRow(blended.data(), sourceAlpha.data() + left, target, width);
                }
            }
        });
    if (fFormat != ie24RGB)
        part.CopyRectTo(*this, 0, 0, x, y, width, height, false);
}
