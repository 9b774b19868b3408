#include "imaging/codecs/psd/PsdChannels.h"

#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/ThreadPool.h"
#include "imaging/codecs/packbits/PackBits.h"
#include "imaging/io/streams/DecodingBudget.h"
#include "imaging/io/streams/StreamHelpers.h"

#include <atomic>

namespace {

enum TCompression : uint16_t { Raw, PackBits, Zip, ZipWithPrediction };

// The counts of packed bytes that stand before the rows, as places of the rows. False when the stream ends before.
bool ReadRowStarts(TIEBufferedReadStream& input, const TPSDHeader& header, int64_t rows, std::vector<int64_t>& starts)
{
    const int64_t entry = header.IsLarge() ? 4 : 2;
    const QByteArray table = input.Bytes(rows * entry);
    if (table.size() != rows * entry)
        return false;
    TByteReader reader(table);
    starts.resize(size_t(rows) + 1);
    for (size_t i = 0; i < size_t(rows); ++i)
        starts[i + 1] = starts[i] + (header.IsLarge() ? reader.BE<uint32_t>() : reader.BE<uint16_t>());
    return true;
}

// Each sample was stored as its difference from the one before.
void UndoPrediction(QByteArray& rows, size_t rowBytes, int width, int depth)
{
    std::vector<uint8_t> planes(depth == 32 ? rowBytes : 0);
    for (size_t start = 0; start + rowBytes <= size_t(rows.size()); start += rowBytes) {
        auto* row = reinterpret_cast<uint8_t*>(rows.data()) + start;
        if (depth == 16) {
            for (size_t i = 2; i + 2 <= rowBytes; i += 2)
                IEStoreBE16(row + i, uint16_t(IELoadBE16(row + i) + IELoadBE16(row + i - 2)));
            continue;
        }
        for (size_t i = 1; i < rowBytes; ++i)
            row[i] = uint8_t(row[i] + row[i - 1]);
        if (depth == 32) { // the first bytes of all numbers, then the second ones...
            std::copy_n(row, rowBytes, planes.data());
            for (size_t x = 0; x < size_t(width); ++x)
                for (size_t k = 0; k < 4; ++k)
                    row[x * 4 + k] = planes[k * size_t(width) + x];
        }
    }
}

QByteArray InflateRows(
    TIEBufferedReadStream& input, const TPSDHeader& header, int width, int64_t rows, int64_t length, bool predicted)
{
    const size_t rowBytes = header.RowBytes(width);
    const QByteArray packed = input.Bytes(length);
    QByteArray inflated(qsizetype(rowBytes) * rows, Qt::Uninitialized);
    const std::span<uint8_t> whole(reinterpret_cast<uint8_t*>(inflated.data()), size_t(inflated.size()));
    if (IEZDecompressWhole(packed, whole) < whole.size())
        inflated = IEZDecompress(packed, inflated.size()); // what there is of it
    if (predicted)
        UndoPrediction(inflated, rowBytes, width, header.Depth);
    return inflated;
}

// What there is of a part.
QByteArrayView PartOf(QByteArrayView data, int64_t from, int64_t size)
{
    from = std::min<int64_t>(from, data.size());
    return data.sliced(from, std::min<int64_t>(size, data.size() - from));
}

// Consecutive rows of a channel as they are stored.
struct TBand
{
    QByteArray Own;
    QByteArrayView Data;
    int64_t Start = 0;

    void Load(TIEBufferedReadStream& input, const TPSDChannel& channel, int first, int end)
    {
        if (channel.RowStarts.empty()) {
            Start = int64_t(channel.RowBytes) * first;
            const int64_t size = int64_t(channel.RowBytes) * (end - first);
            if (channel.IsInflated) {
                Data = PartOf(channel.Rows, Start, size);
                return;
            }
            Read(input, channel.Position + Start, size);
        } else {
            Start = channel.RowStarts[size_t(first)];
            Read(input, channel.Position + Start, channel.RowStarts[size_t(end)] - Start);
        }
    }

    // False when the row isn't all there.
    bool Decode(const TPSDChannel& channel, int y, uint8_t* row) const
    {
        const bool isPacked = !channel.RowStarts.empty();
        const int64_t from = isPacked ? channel.RowStarts[size_t(y)] : int64_t(channel.RowBytes) * y;
        const int64_t end = isPacked ? channel.RowStarts[size_t(y) + 1] : from + int64_t(channel.RowBytes);
        const QByteArrayView part = PartOf(Data, from - Start, end - from);
        size_t count = 0;
        if (isPacked) {
            count = IEUnpackBits(part, { row, channel.RowBytes });
        } else {
            count = size_t(part.size());
            std::copy_n(part.data(), count, row);
        }
        std::fill(row + count, row + channel.RowBytes, uint8_t(0));
        return count == channel.RowBytes;
    }

private:
    void Read(TIEBufferedReadStream& input, int64_t position, int64_t size)
    {
        if (position >= input.Size()) {
            Data = {};
            return;
        }
        input.Seek(position);
        size = std::min(size, input.Left());
        Own.resize(size); // keeps its memory from band to band
        Data = QByteArrayView(Own).first(input.Read(Own.data(), size));
    }
};

} // namespace

bool IELocatePSDChannel(TIEBufferedReadStream& input, const TPSDHeader& header, int width, int height, int64_t length,
    TPSDChannel& channel, const TProgressRec& progress)
{
    constexpr int64_t MostRowBytesOfByte[] = { 1, 65, 1040, 1040 }; // by compression
    if (length < 2 || input.Left() <= 2)
        return false;
    const auto compression = input.BE<uint16_t>();
    channel.RowBytes = header.RowBytes(width);
    if (compression > ZipWithPrediction
        || int64_t(channel.RowBytes) * height > (length - 2) * MostRowBytesOfByte[compression]
        || !IEClaimDecoded(width, height, header.Depth, progress))
        return false;
    if (compression == PackBits && !ReadRowStarts(input, header, height, channel.RowStarts))
        return false;
    channel.IsInflated = compression == Zip || compression == ZipWithPrediction;
    if (channel.IsInflated)
        channel.Rows = InflateRows(input, header, width, height, length - 2, compression == ZipWithPrediction);
    channel.Position = input.Position();
    return true;
}

std::vector<TPSDChannel> IELocatePSDMergedImage(
    TIEBufferedReadStream& input, const TPSDHeader& header, const TProgressRec& progress)
{
    const auto compression = input.BE<uint16_t>();
    const int64_t rows = int64_t(header.Rows) * header.Channels;
    const int64_t bytes = int64_t(header.RowBytes(header.Columns)) * header.Rows;
    std::vector<int64_t> starts;
    QByteArray inflated;
    if (input.OverPosition() || compression > ZipWithPrediction
        || (compression == PackBits && !ReadRowStarts(input, header, rows, starts))
        || (compression >= Zip && !IEClaimDecoded(double(bytes) * header.Channels, progress)))
        return {};
    if (compression >= Zip)
        inflated = InflateRows(input, header, header.Columns, rows, input.Left(), compression == ZipWithPrediction);

    std::vector<TPSDChannel> channels(size_t(header.Channels));
    for (size_t i = channels.size(); i-- > 0;) {
        TPSDChannel& channel = channels[i];
        channel.Id = int(i);
        channel.RowBytes = header.RowBytes(header.Columns);
        channel.Position = input.Position();
        if (compression == PackBits) {
            const auto first = starts.begin() + ptrdiff_t(i) * header.Rows;
            channel.RowStarts.assign(first, first + header.Rows + 1);
        } else if (compression >= Zip) {
            channel.IsInflated = true;
            channel.Rows = inflated.mid(int64_t(i) * bytes);
            inflated.truncate(int64_t(i) * bytes);
            inflated.squeeze();
        } else {
            channel.Position += int64_t(i) * bytes;
        }
    }
    return channels;
}

void IEKeepPSDChannel(TIEBufferedReadStream& input, int height, TPSDChannel& channel)
{
    if (channel.IsInflated)
        return;
    std::vector<int64_t>& starts = channel.RowStarts;
    const int64_t first = starts.empty() ? 0 : starts.front();
    for (int64_t& start : starts)
        start -= first;
    const int64_t size = starts.empty() ? int64_t(channel.RowBytes) * height : starts.back();
    if (channel.Position + first < input.Size()) {
        input.Seek(channel.Position + first);
        channel.Rows = input.Bytes(size);
    }
}

void IEDecodePSDRow(const TPSDChannel& kept, int y, uint8_t* row)
{
    TBand { {}, kept.Rows }.Decode(kept, y, row);
}

bool IEDecodePSDRows(TIEBufferedReadStream& input, std::span<const TPSDChannel> channels, int height,
    const std::function<bool(int rowsDone)>& step, const TPSDRowSink& sink)
{
    constexpr size_t BytesOfBand = 4 << 20;
    if (channels.empty() || height <= 0)
        return false;
    const size_t rowBytes = channels.front().RowBytes;
    const int rowsOfBand = int(std::clamp<size_t>(BytesOfBand / (rowBytes * channels.size() + 1), 8, 4096));
    std::atomic<bool> isComplete = true;
    std::vector<TBand> bands(channels.size());
    for (int first = 0; first < height; first += rowsOfBand) {
        const int end = std::min(first + rowsOfBand, height);
        for (size_t i = 0; i < channels.size(); ++i)
            bands[i].Load(input, channels[i], first, end);
        const int threads = IEGlobalSettings().ImageProcThreads(int64_t(rowBytes) * (end - first));
        TIEThreadPool::RunStripes(end - first, threads, [&](int from, int to, int) {
            std::vector<uint8_t> memory(rowBytes * channels.size());
            std::vector<const uint8_t*> rows(channels.size());
            for (int y = first + from; y < first + to; ++y) {
                for (size_t i = 0; i < channels.size(); ++i) {
                    uint8_t* row = memory.data() + i * rowBytes;
                    if (!bands[i].Decode(channels[i], y, row))
                        isComplete = false;
                    rows[i] = row;
                }
                sink(y, rows.data());
            }
        });
        if (!step(end))
            return false;
    }
    return isComplete;
}
