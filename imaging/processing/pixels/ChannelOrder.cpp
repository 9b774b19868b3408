#include "imaging/processing/pixels/ChannelOrder.h"

#include "imaging/bitmap/Vectorise.h"

IE_VECTORISED
void IECopySwapRedBlue(void* dest, const void* source, size_t count)
{
    auto* to = static_cast<uint8_t*>(dest);
    auto* from = static_cast<const uint8_t*>(source);
    for (size_t i = 0; i < count * 3; i += 3) {
        const uint8_t first = from[i];
        to[i + 1] = from[i + 1];
        to[i] = from[i + 2];
        to[i + 2] = first;
    }
}

void IESwapRedBlue(void* pixels, size_t count)
{
    IECopySwapRedBlue(pixels, pixels, count);
}

void IESwapRedBlueTriples(TRGB* palette, size_t count)
{
    IESwapRedBlue(palette, count);
}

void IESwapRedBlue48(void* pixels, size_t count)
{
    auto* words = static_cast<uint16_t*>(pixels);
    for (size_t i = 0; i < count * 3; i += 3)
        std::swap(words[i], words[i + 2]);
}
