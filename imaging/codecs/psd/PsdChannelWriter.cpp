#include "imaging/codecs/psd/PsdChannelWriter.h"

#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/ThreadPool.h"
#include "imaging/codecs/packbits/PackBits.h"
#include "platform/ByteReader.h"

#include <QIODevice>

#include <vector>

namespace {

void SpreadToWords(uint8_t* row, int width)
{
    for (int x = width; x-- > 0;)
        row[x * 2] = row[x * 2 + 1] = row[x]; // times 257
}

} // namespace

void IEMakePSDColorRow(const TIEBitmap& bitmap, int channel, int y, uint8_t* row)
{
    const int width = bitmap.Width();
    const auto step = size_t(bitmap.ChannelCount());
    const uint8_t* const bytes = bitmap.Scanline(y);
    switch (bitmap.PixelFormat()) {
    case ie1g:
        for (int i = 0; i < (width + 7) / 8; ++i)
            row[i] = uint8_t(~bytes[i]); // 1 is black in the file
        break;
    case ie16g:
    case ie48RGB:
        for (size_t x = 0; x < size_t(width); ++x)
            IEStoreBE16(row + x * 2, bitmap.Scanline<uint16_t>(y)[x * step + size_t(channel)]);
        break;
    default: {
        const int place = bitmap.PixelFormat() == ie24RGB ? 2 - channel : channel;
        const int offset = bitmap.PixelFormat() == ieCIELab && channel > 0 ? 128 : 0;
        for (size_t x = 0; x < size_t(width); ++x)
            row[x] = uint8_t(bytes[x * step + size_t(place)] + offset);
    }
    }
}

void IEMakePSDAlphaRow(const TIEBitmap& bitmap, int depth, int y, uint8_t* row)
{
    bitmap.CopyAlphaRow(y, row);
    if (depth == 16)
        SpreadToWords(row, bitmap.Width());
}

void IEMakePSDPlaneRow(const uint8_t* values, int width, int depth, uint8_t* row)
{
    std::copy_n(values, width, row);
    if (depth == 16)
        SpreadToWords(row, width);
}

void IEMixPSDRowWithWhite(const TIEBitmap& bitmap, int depth, int y, uint8_t* row)
{
    std::vector<uint8_t> alpha(size_t(bitmap.Width()));
    bitmap.CopyAlphaRow(y, alpha.data());
    const auto mixed = [](int64_t white, int64_t value, int a) { return white - ((white - value) * a + 127) / 255; };
    for (size_t x = 0; x < alpha.size(); ++x)
        if (depth == 16)
            IEStoreBE16(row + x * 2, uint16_t(mixed(65535, IELoadBE16(row + x * 2), alpha[x])));
        else
            row[x] = uint8_t(mixed(255, row[x], alpha[x]));
}

int64_t TPSDChannelWriter::Write(int count, int height, size_t rowBytes, const TMakeRow& makeRow)
{
    constexpr size_t BytesOfBand = 4 << 20;
    const int entry = fIsLarge ? 4 : 2;
    const qint64 start = fStream.pos();
    QByteArray table(2 + qsizetype(count) * height * entry, '\0');
    table[1] = 1; // packed
    if (!IECheckedWrite(fStream, table.constData(), table.size(), fProgress))
        return 0;

    char* length = table.data() + 2;
    const int rowsOfBand = int(std::clamp<size_t>(BytesOfBand / (rowBytes + 1), 8, 4096));
    for (int channel = 0; channel < count; ++channel)
        for (int first = 0; first < height; first += rowsOfBand) {
            const int rows = std::min(rowsOfBand, height - first);
            const int threads = std::max(1, IEGlobalSettings().ImageProcThreads(int64_t(rowBytes) * rows));
            std::vector<QByteArray> packed(static_cast<size_t>(threads));
            TIEThreadPool::RunStripes(rows, threads, [&](int from, int end, int stripe) {
                std::vector<uint8_t> row(rowBytes + 1);
                QByteArray& output = packed[size_t(stripe)];
                for (int y = from; y < end; ++y) {
                    const qsizetype before = output.size();
                    makeRow(channel, first + y, row.data());
                    IEPackBits({ row.data(), rowBytes }, output);
                    const auto size = uint32_t(output.size() - before);
                    if (fIsLarge)
                        IEStoreBE32(length + qsizetype(y) * entry, size);
                    else
                        IEStoreBE16(length + qsizetype(y) * entry, uint16_t(size));
                }
            });
            length += qsizetype(rows) * entry;
            for (const QByteArray& part : packed)
                if (!IECheckedWrite(fStream, part.constData(), part.size(), fProgress))
                    return 0;
            if (!fProgress.Step(fRowsDone += rows))
                return 0;
        }
    const qint64 end = fStream.pos();
    if (!fStream.seek(start) || !IECheckedWrite(fStream, table.constData(), table.size(), fProgress)
        || !fStream.seek(end)) {
        IEAbortWriting(fStream, fProgress);
        return 0;
    }
    return end - start;
}
