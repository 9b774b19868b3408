#include "imaging/codecs/tga/TgaRunLength.h"

#include "imaging/io/streams/BufferedReadStream.h"

#include <algorithm>

namespace {

constexpr int RunMark = 0x80;
constexpr size_t LongestPacket = 128;

} // namespace

size_t TIETGARunLengthDecoder::Decode(std::span<uint8_t> output)
{
    switch (fPixelSize) {
    case 1:
        return DecodePixels<1>(output);
    case 2:
        return DecodePixels<2>(output);
    case 3:
        return DecodePixels<3>(output);
    default:
        return DecodePixels<4>(output);
    }
}

template <size_t PixelSize> size_t TIETGARunLengthDecoder::DecodePixels(std::span<uint8_t> output)
{
    struct TPixel
    {
        uint8_t Bytes[PixelSize];
    };
    TPixel* to = reinterpret_cast<TPixel*>(output.data());
    TPixel* const end = to + output.size() / PixelSize;
    while (to < end) {
        if (fLeft == 0) {
            const int packet = fInput.Byte();
            if (packet < 0)
                break;
            fLeft = size_t(packet & ~RunMark) + 1;
            fIsRun = packet & RunMark;
            if (fIsRun && fInput.Read(fPixel, PixelSize) != PixelSize)
                break;
        }
        const size_t count = std::min(fLeft, size_t(end - to));
        if (fIsRun) {
            TPixel pixel;
            std::memcpy(&pixel, fPixel, PixelSize);
            std::fill_n(to, count, pixel);
        } else {
            const int64_t wanted = int64_t(count * PixelSize), got = fInput.Read(to, wanted);
            if (got < wanted)
                return size_t(reinterpret_cast<uint8_t*>(to) - output.data()) + size_t(got);
        }
        to += count;
        fLeft -= count;
    }
    return size_t(reinterpret_cast<uint8_t*>(to) - output.data());
}

void IEEncodeTGARow(std::span<const uint8_t> row, size_t bytesOfPixel, QByteArray& output)
{
    const size_t count = row.size() / bytesOfPixel;
    const auto pixel = [&](size_t i) { return reinterpret_cast<const char*>(row.data()) + i * bytesOfPixel; };
    const auto equalsNext = [&](size_t i) {
        return i + 1 < count && std::memcmp(pixel(i), pixel(i + 1), bytesOfPixel) == 0;
    };
    for (size_t first = 0; first < count;) {
        const bool isRun = equalsNext(first);
        size_t end = first + 1;
        if (isRun)
            while (end - first < LongestPacket && equalsNext(end - 1))
                end++;
        else
            while (end < count && end - first < LongestPacket && !equalsNext(end))
                end++;
        output += char((end - first - 1) | (isRun ? RunMark : 0));
        output.append(pixel(first), qsizetype((isRun ? 1 : end - first) * bytesOfPixel));
        first = end;
    }
}
