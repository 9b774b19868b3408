#include "imaging/codecs/pcx/PcxRunLength.h"

#include "imaging/io/streams/BufferedReadStream.h"

namespace {

constexpr uint8_t RunMark = 0xC0;
constexpr int LongestRun = 63;

// Copies plain bytes up to the next run, eight at a time.
size_t CopyPlain(const uint8_t* from, size_t count, uint8_t* to)
{
    constexpr uint64_t TopBits = 0x8080808080808080;
    size_t i = 0;
    for (uint64_t bytes; i + sizeof bytes <= count; i += sizeof bytes) {
        std::memcpy(&bytes, from + i, sizeof bytes);
        if (bytes & bytes << 1 & TopBits) // one has both of the mark's bits
            break;
        std::memcpy(to + i, &bytes, sizeof bytes);
    }
    for (; i < count && from[i] < RunMark; i++)
        to[i] = from[i];
    return i;
}

} // namespace

size_t TIEPCXRunLengthDecoder::Decode(std::span<uint8_t> output)
{
    uint8_t* to = output.data();
    uint8_t* const end = to + output.size();
    FillRun(to, end);
    while (to < end) {
        const QByteArrayView block = fInput.Peek();
        const auto* const first = reinterpret_cast<const uint8_t*>(block.data());
        const uint8_t* next = first;
        const uint8_t* const last = first + block.size();
        while (to < end && next < last) {
            if (*next < RunMark) {
                const size_t count = CopyPlain(next, size_t(std::min(last - next, end - to)), to);
                next += count;
                to += count;
            } else if (last - next > 1) {
                fRunLeft = next[0] & LongestRun;
                fRunValue = next[1];
                next += 2;
                FillRun(to, end);
            } else {
                break;
            }
        }
        fInput.Skip(next - first);
        if (next == first) { // a run whose value is in the next block, or the end
            const int mark = fInput.Byte(), value = fInput.Byte();
            if (value < 0)
                break;
            fRunLeft = mark & LongestRun;
            fRunValue = uint8_t(value);
            FillRun(to, end);
        }
    }
    return size_t(to - output.data());
}

void TIEPCXRunLengthDecoder::FillRun(uint8_t*& to, uint8_t* end)
{
    const int count = int(std::min<ptrdiff_t>(fRunLeft, end - to));
    if (end - to > LongestRun)
        std::memset(to, fRunValue, LongestRun + 1); // faster than the exact count; what follows writes over it
    else
        std::memset(to, fRunValue, size_t(count));
    to += count;
    fRunLeft -= count;
}

void IEEncodePCXLine(std::span<const uint8_t> line, QByteArray& output)
{
    for (auto next = line.begin(); next != line.end();) {
        const uint8_t value = *next;
        const auto limit = next + std::min<ptrdiff_t>(LongestRun, line.end() - next);
        const auto end = std::find_if(next, limit, [=](uint8_t byte) { return byte != value; });
        if (const auto run = end - next; run > 1 || value >= RunMark)
            output += char(RunMark + run);
        output += char(value);
        next = end;
    }
    if (line.size() % 2)
        output += '\0';
}
