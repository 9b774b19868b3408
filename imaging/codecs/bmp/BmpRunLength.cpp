#include "imaging/codecs/bmp/BmpRunLength.h"

#include "platform/ByteReader.h"

#include <algorithm>
#include <vector>

namespace {

constexpr size_t LongestCode = 255;

enum TEscape : uint8_t { endOfLine = 0, endOfBitmap = 1, moveOn = 2 };

class TRunLengthRows
{
public:
    TRunLengthRows(int width, int height, const TIEBMPStoreRow& storeRow)
        : fIndexes(size_t(width))
        , fHeight(height)
        , fStoreRow(storeRow)
    { }

    void Put(uint8_t index)
    {
        if (fColumn < fIndexes.size())
            fIndexes[fColumn] = index;
        fColumn++;
    }
    void PutRun(size_t count, uint8_t index)
    {
        const size_t begin = std::min(fColumn, fIndexes.size());
        std::fill_n(fIndexes.begin() + ptrdiff_t(begin), std::min(count, fIndexes.size() - begin), index);
        fColumn += count;
    }
    void MoveRight(size_t count) { fColumn += count; }
    void ToLineStart() { fColumn = 0; }

    bool NextRow()
    {
        if (fRow == fHeight || !fStoreRow(fRow, fIndexes))
            return false;
        std::fill(fIndexes.begin(), fIndexes.end(), uint8_t(0));
        return ++fRow < fHeight;
    }
    bool OnLastRow() const { return fRow >= fHeight - 1; }

private:
    std::vector<uint8_t> fIndexes;
    size_t fColumn = 0;
    int fRow = 0;
    int fHeight;
    const TIEBMPStoreRow& fStoreRow;
};

void DecodeRun(TRunLengthRows& rows, int bits, int count, uint8_t value)
{
    if (bits == 8)
        rows.PutRun(size_t(count), value);
    else
        for (int i = 0; i < count; i++)
            rows.Put(i & 1 ? value & 15 : value >> 4);
}

void DecodeLiteral(TRunLengthRows& rows, int bits, int count, TByteReader& input)
{
    const int byteCount = bits == 8 ? count : (count + 1) / 2;
    for (int i = 0; i < count; i += bits == 8 ? 1 : 2) {
        const uint8_t value = input.Byte();
        if (input.Failed())
            return;
        rows.Put(bits == 8 ? value : value >> 4);
        if (bits == 4 && i + 1 < count)
            rows.Put(value & 15);
    }
    if (byteCount & 1 && !input.AtEnd())
        input.Skip(1);
}

void AppendLiteral(QByteArray& codes, std::span<const uint8_t> pixels, int bits)
{
    codes += char(0);
    codes += char(pixels.size());
    const qsizetype start = codes.size();
    if (bits == 8) {
        codes.append(reinterpret_cast<const char*>(pixels.data()), qsizetype(pixels.size()));
    } else {
        for (size_t i = 0; i < pixels.size(); i += 2)
            codes += char(pixels[i] << 4 | (i + 1 < pixels.size() ? pixels[i + 1] & 15 : 0));
    }
    if ((codes.size() - start) & 1)
        codes += char(0);
}

// Literals are at least three pixels long: the shorter counts are escapes.
void AppendPixels(QByteArray& codes, std::span<const uint8_t> pixels, int bits)
{
    while (!pixels.empty()) {
        const size_t count = std::min(pixels.size(), LongestCode);
        if (count >= 3) {
            AppendLiteral(codes, pixels.first(count), bits);
        } else if (bits == 4) {
            codes += char(count);
            codes += char(pixels[0] << 4 | (count == 2 ? pixels[1] & 15 : 0));
        } else {
            for (size_t i = 0; i < count; i++) {
                codes += char(1);
                codes += char(pixels[i]);
            }
        }
        pixels = pixels.subspan(count);
    }
}

} // namespace

bool IEDecodeBMPRunLength(QByteArrayView codes, int bits, int width, int height, const TIEBMPStoreRow& storeRow)
{
    TByteReader input(codes);
    TRunLengthRows rows(width, height, storeRow);
    while (input.Left() >= 2) {
        const int count = input.Byte();
        const uint8_t value = input.Byte();
        if (count > 0) {
            DecodeRun(rows, bits, count, value);
        } else if (value == endOfLine) {
            rows.ToLineStart();
            if (!rows.NextRow())
                return true;
        } else if (value == endOfBitmap) {
            while (rows.NextRow()) { }
            return true;
        } else if (value == moveOn) {
            rows.MoveRight(input.Byte());
            for (int down = input.Byte(); down > 0; down--)
                if (!rows.NextRow())
                    return true;
        } else {
            DecodeLiteral(rows, bits, value, input);
        }
    }
    const bool complete = rows.OnLastRow();
    while (rows.NextRow()) { }
    return complete;
}

QByteArray IEEncodeBMPRunLength(std::span<const uint8_t> indexes, int bits)
{
    QByteArray codes;
    size_t pending = 0; // first pixel that is not written yet
    size_t at = 0;
    while (at < indexes.size()) {
        size_t end = at + 1;
        while (end < indexes.size() && end - at < LongestCode && indexes[end] == indexes[at])
            end++;
        if (end - at >= 2) {
            AppendPixels(codes, indexes.subspan(pending, at - pending), bits);
            codes += char(end - at);
            codes += char(bits == 8 ? indexes[at] : (indexes[at] & 15) * 17);
            pending = end;
        }
        at = end;
    }
    AppendPixels(codes, indexes.subspan(pending), bits);
    codes.append(2, '\0'); // end of line
    return codes;
}
