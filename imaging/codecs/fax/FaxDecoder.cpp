#include "imaging/codecs/fax/Fax.h"
#include "imaging/codecs/fax/FaxCodes.h"

#include "platform/ByteReader.h"

#include <algorithm>
#include <array>
#include <bit>

namespace {

constexpr int LongestCode = 13;
constexpr int EOLZeros = 11; // and a 1
constexpr int Sentinels = 4; // the search for changes looks so far ahead

struct TRunEntry
{
    int16_t Run = 0;
    int16_t Length = 0; // 0: no code begins like this
};
using TRunTable = std::array<TRunEntry, 1 << LongestCode>;

// Every code at all indexes that begin with it.
TRunTable MakeRunTable(bool black)
{
    TRunTable table;
    const std::span<const TIECCITTCode> codes = IECCITTRunCodes(black);
    for (size_t i = 0; i < codes.size(); ++i) {
        const int free = LongestCode - codes[i].Length;
        const auto run = int16_t(i < 64 ? i : (i - 63) * 64);
        std::fill_n(table.begin() + (codes[i].Bits << free), 1 << free, TRunEntry { run, codes[i].Length });
    }
    return table;
}

const TRunTable& RunTable(bool black)
{
    static const TRunTable Tables[2] = { MakeRunTable(false), MakeRunTable(true) };
    return Tables[black];
}

enum TMode : uint8_t { Vertical, Pass, Horizontal, Extension, NoMode };

struct TModeEntry
{
    TMode Mode = NoMode;
    uint8_t Length = 0;
    int8_t Offset = 0;
};

constexpr int LongestMode = 7;
constexpr std::array<TModeEntry, 1 << LongestMode> Modes = [] {
    std::array<TModeEntry, 1 << LongestMode> table = {};
    const auto add = [&](TIECCITTCode code, TMode mode, int offset = 0) {
        const int free = LongestMode - code.Length;
        for (int i = 0; i < 1 << free; ++i)
            table[size_t((code.Bits << free) + i)] = { mode, code.Length, int8_t(offset) };
    };
    for (int i = 0; i < 7; ++i)
        add(IECCITTVerticalCodes[i], Vertical, i - 3);
    add(IECCITTPassCode, Pass);
    add(IECCITTHorizontalCode, Horizontal);
    add(IECCITTExtensionCode, Extension);
    return table;
}();

void DrawBlack(uint8_t* row, int from, int to)
{
    const int first = from >> 3, last = to >> 3;
    const auto before = uint8_t(0xFF00 >> (from & 7)); // bits that stay
    const auto behind = uint8_t(0xFF >> (to & 7));
    if (first == last) {
        row[first] &= before | behind;
        return;
    }
    row[first] &= before;
    for (int i = first + 1; i < last; ++i)
        row[i] = 0;
    if (to & 7)
        row[last] &= behind;
}

} // namespace

// ---- The bits

void TIECCITTDecoder::TBits::Fill()
{
    if (fEnd - fNext >= 8) {
        fWindow |= IELoadBE64(fNext) >> fCount;
        fNext += (63 - fCount) >> 3;
        fCount |= 56;
        return;
    }
    for (; fCount <= 56; fCount += 8) {
        if (fNext < fEnd)
            fWindow |= uint64_t(*fNext++) << (56 - fCount);
        else
            fBehindEnd += 8;
    }
}

inline unsigned TIECCITTDecoder::TBits::Peek(int count)
{
    if (fCount < count)
        Fill();
    return unsigned(fWindow >> (64 - count));
}

inline bool TIECCITTDecoder::TBits::AtEnd()
{
    if (fCount <= fBehindEnd)
        Fill();
    return fCount <= fBehindEnd;
}

bool TIECCITTDecoder::TBits::SkipZeros()
{
    while (!AtEnd()) {
        if (const unsigned next = Peek(32)) {
            Skip(std::countl_zero(next));
            return true;
        }
        Skip(32);
    }
    return false;
}

// ---- One row in the making

class TIECCITTDecoder::TRow
{
public:
    TRow(std::vector<int>& changes, int width)
        : Width(width)
        , fBegin(changes.data())
        , fNext(fBegin)
    { }
    ~TRow() { std::fill_n(fNext, Sentinels, Width); }

    const int Width;
    int Position = 0; // up to here the row is known
    bool Black = false;

    bool IsFull() const { return Position >= Width; }
    void Advance(int to) { Position = std::clamp(to, Position, Width); }
    void ChangeColor()
    {
        Black = !Black;
        if (IsFull())
            return;
        if (fNext != fBegin && fNext[-1] == Position) // a run without pixels changes nothing
            --fNext;
        else
            *fNext++ = Position;
    }

private:
    int* const fBegin;
    int* fNext;
};

TIECCITTDecoder::TIECCITTDecoder(QByteArrayView codes, int width, TIECCITTCoding coding)
    : fWidth(width)
    , fCoding(coding)
    , fBits(codes)
    , fAbove(size_t(width) + 1 + Sentinels, width)
    , fChanges(size_t(width) + 1 + Sentinels, width)
{ }

void TIECCITTDecoder::DecodeRow(uint8_t* row)
{
    std::swap(fAbove, fChanges);
    TBits bits = fBits; // a copy that the compiler can keep in registers
    {
        TRow target(fChanges, fWidth);
        fEnded = fEnded || bits.AtEnd();
        if (!fEnded) {
            const bool isAlone = fCoding == ieccRLE || fCoding == ieccG31D;
            if (isAlone || BeginsWithTag(bits))
                DecodeAlone(bits, target, isAlone);
            else if (!fEnded)
                DecodeByDifference(bits, target, fAbove.data());
        }
        if (fCoding == ieccRLE)
            bits.SkipToByte();
    }
    fBits = bits;
    DrawRow(row);
}

// Whether a tag says that the row is coded alone. Two end-of-line codes in Group 4 data are its end.
bool TIECCITTDecoder::BeginsWithTag(TBits& bits)
{
    if (bits.Peek(EOLZeros) != 0)
        return false;
    if (!bits.SkipZeros()) {
        fEnded = true;
        return false;
    }
    bits.Skip(1);
    if (fCoding == ieccG4 && bits.Peek(EOLZeros + 1) == 1) {
        fEnded = true;
        return false;
    }
    const bool isAlone = bits.Peek(1);
    bits.Skip(1);
    return isAlone;
}

int TIECCITTDecoder::ReadRun(TBits& bits, bool black)
{
    const TRunTable& table = RunTable(black);
    int run = 0;
    while (true) {
        const TRunEntry entry = table[bits.Peek(LongestCode)];
        if (entry.Length == 0)
            return -1;
        bits.Skip(entry.Length);
        run = std::min(run + entry.Run, 1 << 30);
        if (entry.Run < 64)
            return run;
    }
}

// ---- Rows alone

void TIECCITTDecoder::DecodeAlone(TBits& bits, TRow& row, bool passEOL)
{
    while (!row.IsFull()) {
        const int run = ReadRun(bits, row.Black);
        if (run >= 0) {
            row.Advance(row.Position + run);
            row.ChangeColor();
            passEOL = false;
        } else if (bits.Peek(EOLZeros) != 0) {
            bits.Skip(1); // damaged: look for the next code
        } else {
            // The end of the row above is passed over, that of this one belongs to the next.
            if (!passEOL || !bits.SkipZeros())
                return;
            bits.Skip(1);
        }
    }
}

// ---- Rows by their difference from the one above

void TIECCITTDecoder::DecodeByDifference(TBits& bits, TRow& row, const int* const above)
{
    // The next change above that is to the right of the position and goes to the other colour.
    const int* change = above;
    while (!row.IsFull()) {
        const bool wasBlack = row.Black;
        const TModeEntry mode = Modes[bits.Peek(LongestMode)];
        switch (mode.Mode) {
        case Vertical:
            bits.Skip(mode.Length);
            row.Advance(*change + mode.Offset);
            if (row.IsFull())
                return;
            row.ChangeColor();
            if (mode.Offset == 0) { // by far the most frequent
                ++change;
                continue;
            }
            break;
        case Pass:
            bits.Skip(mode.Length);
            row.Advance(change[1]);
            break;
        case Horizontal:
            bits.Skip(mode.Length);
            for (int i = 0; i < 2; ++i) {
                const int run = ReadRun(bits, row.Black);
                if (run < 0) {
                    if (bits.Peek(EOLZeros) != 0)
                        bits.Skip(1);
                    break;
                }
                row.Advance(row.Position + run);
                row.ChangeColor();
            }
            break;
        case Extension:
            bits.Skip(mode.Length);
            if (bits.Peek(3) == 0b111) {
                bits.Skip(3);
                DecodeUncompressed(bits, row);
            }
            break;
        case NoMode:
            if (bits.AtEnd() || bits.Peek(EOLZeros) == 0)
                return; // for the next row
            bits.Skip(LongestMode);
            break;
        }
        if (row.Black != wasBlack)
            change += change == above ? 1 : -1;
        while (*change <= row.Position && *change < row.Width)
            change += 2;
    }
}

// Pixels one by one: as many zeros as there are white ones, then a 1 for a black one.
void TIECCITTDecoder::DecodeUncompressed(TBits& bits, TRow& row)
{
    const auto draw = [&row](int count, bool black) {
        if (count > 0 && row.Black != black)
            row.ChangeColor();
        row.Advance(row.Position + count);
    };
    while (!row.IsFull() && !bits.AtEnd()) {
        const unsigned next = bits.Peek(11);
        if (next == 0)
            return;
        const int zeros = std::countl_zero(next) - 21;
        bits.Skip(zeros + 1);
        if (zeros < 5) {
            draw(zeros, false);
            draw(1, true);
        } else if (zeros == 5) {
            draw(5, false);
        } else { // the last ones, and the colour to go on with
            draw(zeros - 6, false);
            if (row.Black != bool(bits.Peek(1)))
                row.ChangeColor();
            bits.Skip(1);
            return;
        }
    }
}

void TIECCITTDecoder::DrawRow(uint8_t* row) const
{
    std::fill_n(row, (size_t(fWidth) + 7) / 8, uint8_t(0xFF));
    for (const int* change = fChanges.data(); *change < fWidth; change += 2)
        DrawBlack(row, change[0], change[1]);
}
