#include "imaging/codecs/tiff/TiffDecompress.h"

#include "imaging/codecs/fax/Fax.h"
#include "imaging/codecs/lzw/Lzw.h"
#include "imaging/io/streams/StreamHelpers.h"
#include "platform/ByteReader.h"

#include <lzma.h>
#include <webp/decode.h>
#include <zstd.h>

#include <algorithm>

namespace {

using TRows = std::span<uint8_t>;

size_t CopyRows(const TTIFFReaderContext&, QByteArrayView data, TRows rows)
{
    const size_t count = std::min(size_t(data.size()), rows.size());
    std::memcpy(rows.data(), data.data(), count);
    return count;
}

size_t DecodeFax(const TTIFFReaderContext& page, QByteArrayView data, TRows rows)
{
    const TIECCITTCoding coding = page.Compression == iecompCCITTRLE ? ieccRLE
        : page.Compression == iecompCCITTG4                          ? ieccG4
        : page.T4Options & 1                                         ? ieccG32D
                                                                     : ieccG31D;
    TIECCITTDecoder decoder(data, page.StripWidth, coding);
    const size_t rowBytes = page.RowBytes();
    for (size_t at = 0; at + rowBytes <= rows.size(); at += rowBytes)
        decoder.DecodeRow(&rows[at]);
    for (uint8_t& byte : rows)
        byte = uint8_t(~byte); // white is 0 in the file, whatever its pixels mean
    return rows.size();
}

size_t DecodeLZW(const TTIFFReaderContext&, QByteArrayView data, TRows rows)
{
    return IELZWDecompress(data, rows);
}

size_t Inflate(const TTIFFReaderContext& page, QByteArrayView data, TRows rows)
{
    if (const size_t size = IEZDecompressWhole(data, rows))
        return size;
    // Damaged, or longer than the strip: this way gives what there is.
    return CopyRows(page, IEZDecompress(data, int64_t(rows.size()), int64_t(rows.size())), rows);
}

// Every row is packed by itself.
size_t UnpackBits(const TTIFFReaderContext& page, QByteArrayView data, TRows rows)
{
    constexpr size_t Step = 16, RoomForLongest = 128 + Step;
    const size_t rowBytes = page.IsSubSampled() ? rows.size() : page.RowBytes();
    const auto* next = reinterpret_cast<const uint8_t*>(data.data());
    const uint8_t* const end = next + data.size();
    size_t done = 0;
    while (done < rows.size() && next < end) {
        const size_t rowEnd = std::min(done + rowBytes, rows.size());
        while (done < rowEnd && next < end) {
            const int control = int8_t(*next++);
            if (control >= 0) {
                const size_t there = std::min(size_t(control) + 1, size_t(end - next));
                const size_t count = std::min(there, rowEnd - done);
                if (std::min(size_t(end - next), rows.size() - done) >= RoomForLongest)
                    for (size_t i = 0; i < count; i += Step) // what is too much the next packet overwrites
                        std::memcpy(&rows[done + i], next + i, Step);
                else
                    std::memcpy(&rows[done], next, count);
                next += there;
                done += count;
            } else if (control != -128 && next < end) {
                const size_t count = std::min(size_t(1 - control), rowEnd - done);
                std::memset(&rows[done], *next++, count);
                done += count;
            }
        }
    }
    return done;
}

size_t DecodeLZMA(const TTIFFReaderContext&, QByteArrayView data, TRows rows)
{
    uint64_t memoryLimit = 256 << 20;
    size_t read = 0, written = 0;
    const lzma_ret result = lzma_stream_buffer_decode(&memoryLimit, 0, nullptr,
        reinterpret_cast<const uint8_t*>(data.data()), &read, size_t(data.size()), rows.data(), &written, rows.size());
    return result == LZMA_OK ? written : 0;
}

size_t DecodeZstandard(const TTIFFReaderContext&, QByteArrayView data, TRows rows)
{
    const size_t size = ZSTD_decompress(rows.data(), rows.size(), data.data(), size_t(data.size()));
    return ZSTD_isError(size) ? 0 : size;
}

size_t DecodeWebP(const TTIFFReaderContext& page, QByteArrayView data, TRows rows)
{
    const auto decode = page.SamplesPerPixel == 4 ? WebPDecodeRGBAInto : WebPDecodeRGBInto;
    const auto* bytes = reinterpret_cast<const uint8_t*>(data.data());
    const bool fits = page.SamplesPerPixel >= 3 && page.SamplesPerPixel <= 4 && page.BitsPerSample == 8;
    return fits && decode(bytes, size_t(data.size()), rows.data(), rows.size(), int(page.RowBytes())) ? rows.size() : 0;
}

struct TCompression
{
    int Id;
    size_t (*Decode)(const TTIFFReaderContext& page, QByteArrayView data, TRows rows);
    bool HasPredictor = false;
};

constexpr TCompression Compressions[] = {
    { iecompNone, CopyRows },
    { iecompCCITTRLE, DecodeFax },
    { iecompCCITTG3, DecodeFax },
    { iecompCCITTG4, DecodeFax },
    { iecompLZW, DecodeLZW, true },
    { iecompDeflate, Inflate, true },
    { iecompOldDeflate, Inflate, true },
    { iecompPackBits, UnpackBits },
    { iecompLZMA, DecodeLZMA, true },
    { iecompZstandard, DecodeZstandard, true },
    { iecompWebP, DecodeWebP },
};

const TCompression* Find(int id)
{
    const auto found = std::ranges::find(Compressions, id, &TCompression::Id);
    return found == std::end(Compressions) ? nullptr : found;
}

// ---- Predictors

// Each sample was stored as its difference from the one `stride` before.
template <typename T, int Stride> void AddBefore(T* row, size_t count)
{
    T sums[Stride] = {};
    for (size_t i = 0; i + Stride <= count; i += Stride)
        for (size_t k = 0; k < Stride; ++k)
            row[i + k] = sums[k] = T(sums[k] + row[i + k]);
}

template <typename T> void AddBefore(uint8_t* bytes, size_t count, size_t stride)
{
    T* row = reinterpret_cast<T*>(bytes);
    switch (stride) {
    case 1:
        return AddBefore<T, 1>(row, count);
    case 3:
        return AddBefore<T, 3>(row, count);
    case 4:
        return AddBefore<T, 4>(row, count);
    default:
        for (size_t i = stride; i < count; ++i)
            row[i] = T(row[i] + row[i - stride]);
    }
}

void SwapSamples(uint8_t* row, size_t count, int bits)
{
    const auto swap = [&]<typename T>(T) {
        T* samples = reinterpret_cast<T*>(row);
        for (size_t i = 0; i < count; ++i)
            samples[i] = IESwapBytes(samples[i]);
    };
    if (bits == 16)
        swap(uint16_t());
    else if (bits == 32)
        swap(uint32_t());
    else if (bits == 64)
        swap(uint64_t());
}

// The highest bytes of all samples, then the next ones, as differences.
void UndoFloatPredictor(uint8_t* row, size_t samples, size_t sampleBytes, size_t stride, std::vector<uint8_t>& scratch)
{
    AddBefore<uint8_t>(row, samples * sampleBytes, stride);
    scratch.assign(row, row + samples * sampleBytes);
    for (size_t plane = 0; plane < sampleBytes; ++plane)
        for (size_t i = 0; i < samples; ++i)
            row[i * sampleBytes + sampleBytes - 1 - plane] = scratch[plane * samples + i];
}

} // namespace

bool IECanDecompressTIFF(const TTIFFReaderContext& page)
{
    const bool isFax = page.Compression >= iecompCCITTRLE && page.Compression <= iecompCCITTG4;
    return Find(page.Compression) && (!isFax || (page.BitsPerSample == 1 && page.SamplesPerPixel == 1));
}

size_t IEDecompressTIFF(const TTIFFReaderContext& page, QByteArray& data, std::span<uint8_t> rows)
{
    if (page.FillOrder == 2 && page.Compression != iecompWebP)
        IEReverseBits(data.data(), size_t(data.size()));
    return Find(page.Compression)->Decode(page, data, rows);
}

void IEUndoTIFFPredictor(const TTIFFReaderContext& page, uint8_t* row, std::vector<uint8_t>& scratch)
{
    const int bits = page.BitsPerSample;
    const size_t stride = page.IsPlanar() ? 1 : size_t(page.SamplesPerPixel);
    const size_t samples = size_t(page.StripWidth) * stride;
    const int predictor = Find(page.Compression)->HasPredictor ? page.Predictor : 1;
    if (predictor == 3 && page.SampleFormat == iesfFloat && bits >= 16 && bits % 8 == 0) {
        UndoFloatPredictor(row, samples, size_t(bits / 8), stride, scratch);
        return;
    }
    if (!page.MainIFD.LittleEndian && bits > 8)
        SwapSamples(row, samples, bits);
    if (predictor != 2)
        return;
    if (bits == 8)
        AddBefore<uint8_t>(row, samples, stride);
    else if (bits == 16)
        AddBefore<uint16_t>(row, samples, stride);
    else if (bits == 32)
        AddBefore<uint32_t>(row, samples, stride);
}
