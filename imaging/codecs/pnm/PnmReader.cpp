#include "imaging/bitmap/Bitmap.h"
#include "imaging/codecs/pnm/PnmCodec.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/streams/BufferedReadStream.h"
#include "imaging/io/streams/DecodingBudget.h"
#include "platform/TextFile.h"

#include <QIODevice>

namespace {

constexpr int64_t NoNumber = -1;

constexpr bool IsDigit(int c)
{
    return c >= '0' && c <= '9';
}
constexpr bool IsLetter(int c)
{
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

// Up to the line's end; kept in `comments` if that is there.
void ReadComment(TIEBufferedReadStream& input, QStringList* comments)
{
    constexpr qsizetype Longest = 65536;
    QByteArray text;
    for (int c = input.Byte(); c >= 0 && c != '\r' && c != '\n'; c = input.Byte())
        if (comments && text.size() < Longest)
            text += char(c);
    if (comments)
        *comments += IEDecode8Bit(text).trimmed();
}

// The next run of letters and digits as a number; what ends it is taken too. Whatever else stands before is skipped.
int64_t NextNumber(TIEBufferedReadStream& input, QStringList* comments = nullptr)
{
    int c = input.Byte();
    for (; c >= 0 && !IsDigit(c) && !IsLetter(c); c = input.Byte())
        if (c == '#')
            ReadComment(input, comments);
    if (c < 0)
        return NoNumber;
    int64_t number = 0;
    bool isNumber = true;
    for (; IsDigit(c) || IsLetter(c); c = input.Byte()) {
        isNumber = isNumber && IsDigit(c);
        number = std::min<int64_t>(number * 10 + (c - '0'), INT32_MAX);
    }
    return isNumber ? number : NoNumber;
}

struct THeader
{
    int Kind = 0; // the digit behind the "P"
    int64_t Width = 0, Height = 0;
    int64_t Maximum = 1; // of a sample
    QStringList Comments;

    bool IsBitmap() const { return Kind == 1 || Kind == 4; }
    bool IsText() const { return Kind <= 3; }
    int Samples() const { return Kind == 3 || Kind == 6 ? 3 : 1; }
    bool IsWide() const { return Maximum > 255; }

    // Reads as far as it is well-formed.
    bool Read(TIEBufferedReadStream& input)
    {
        if (input.Byte() != 'P')
            return false;
        Kind = input.Byte() - '0';
        if (Kind < 1 || Kind > 6)
            return false;
        Width = NextNumber(input, &Comments);
        Height = NextNumber(input, &Comments);
        if (!IsBitmap())
            Maximum = NextNumber(input, &Comments);
        return Width > 0 && Height > 0 && Width <= INT32_MAX && Height <= INT32_MAX;
    }
};

class TReader
{
public:
    TReader(TIEBufferedReadStream& input, const THeader& header, TIEBitmap& bitmap)
        : fInput(input)
        , fHeader(header)
        , fBitmap(bitmap)
        , fWidth(int(header.Width))
    {
        const int64_t limit = header.IsWide() ? 65535 : 255;
        if (!header.IsBitmap())
            for (int64_t i = 0; i <= limit; i++)
                fLevels.push_back(uint8_t(std::min(i, header.Maximum) * 255 / header.Maximum));
    }

    // False when the image is not complete.
    bool Read(bool native, TProgressRec& progress)
    {
        const int64_t bytesOfRow = BytesOfRow();
        if (fInput.Left() == 0
            || !IEAllocateDecoded(fBitmap, fHeader.Width, fHeader.Height, PixelFormat(native), progress))
            return false;
        fStored.resize(size_t(bytesOfRow));
        progress.Start(fBitmap.Height());
        for (int y = 0; y < fBitmap.Height(); y++) {
            const bool complete = fHeader.Kind == 1 ? ReadBits() : fHeader.IsText() ? ReadNumbers() : ReadBytes();
            StoreRow(y);
            if (!complete || !progress.Step(y + 1))
                return false;
        }
        return true;
    }

private:
    int BytesOfSample() const { return fHeader.IsWide() ? 2 : 1; }
    int64_t BytesOfRow() const
    {
        return fHeader.IsBitmap() ? (fHeader.Width + 7) / 8 : fHeader.Width * fHeader.Samples() * BytesOfSample();
    }
    TIEPixelFormat PixelFormat(bool native) const
    {
        if (fHeader.IsBitmap())
            return ie1g;
        return !native || !fHeader.IsWide() ? ie24RGB : fHeader.Samples() == 1 ? ie16g : ie48RGB;
    }

    bool ReadBytes()
    {
        const int64_t count = fInput.Read(fStored.data(), int64_t(fStored.size()));
        std::fill(fStored.begin() + count, fStored.end(), uint8_t(0));
        return count == int64_t(fStored.size());
    }

    // Text becomes what the binary form would hold.
    bool ReadBits()
    {
        std::ranges::fill(fStored, uint8_t(0));
        for (int x = 0; x < fWidth;) {
            const int c = fInput.Byte();
            if (c < 0)
                return false;
            if (c == '#')
                ReadComment(fInput, nullptr);
            if (c != '0' && c != '1')
                continue;
            fStored[size_t(x / 8)] |= uint8_t((c - '0') << (7 - x % 8));
            x++;
        }
        return true;
    }
    bool ReadNumbers()
    {
        std::ranges::fill(fStored, uint8_t(0));
        const int64_t count = fHeader.Width * fHeader.Samples();
        for (int64_t i = 0; i < count; i++) {
            const int64_t number = NextNumber(fInput);
            if (number == NoNumber && fInput.Left() == 0)
                return false;
            const auto sample = uint16_t(std::clamp<int64_t>(number, 0, fHeader.Maximum));
            if (fHeader.IsWide())
                IEStoreBE16(&fStored[size_t(i) * 2], sample);
            else
                fStored[size_t(i)] = uint8_t(sample);
        }
        return true;
    }

    void StoreRow(int y)
    {
        const uint8_t* stored = fStored.data();
        const auto wide = [&](int64_t i) { return IELoadBE16(stored + i * 2); };
        const auto scaled = [&](int64_t i) {
            return uint16_t(std::min<int64_t>(wide(i), fHeader.Maximum) * 65535 / fHeader.Maximum);
        };
        if (fHeader.IsBitmap()) { // there 1 is black
            std::ranges::transform(fStored, fBitmap.Scanline(y), [](uint8_t bits) { return uint8_t(~bits); });
        } else if (fBitmap.PixelFormat() == ie16g) {
            for (int x = 0; x < fWidth; x++)
                fBitmap.Scanline<uint16_t>(y)[x] = scaled(x);
        } else if (fBitmap.PixelFormat() == ie48RGB) {
            for (int64_t i = 0; i < int64_t(fWidth) * 3; i++)
                fBitmap.Scanline<uint16_t>(y)[i] = scaled(i);
        } else if (fHeader.IsWide()) {
            StoreColors(fBitmap.Scanline<TRGB>(y), [&](int64_t i) { return fLevels[wide(i)]; });
        } else if (fHeader.Maximum == 255) {
            StoreColors(fBitmap.Scanline<TRGB>(y), [&](int64_t i) { return stored[i]; });
        } else {
            StoreColors(fBitmap.Scanline<TRGB>(y), [&](int64_t i) { return fLevels[stored[i]]; });
        }
    }
    template <typename TSample> void StoreColors(TRGB* row, const TSample& sample) const
    {
        if (fHeader.Samples() == 3)
            for (int64_t x = 0; x < fWidth; x++)
                row[x] = { sample(x * 3 + 2), sample(x * 3 + 1), sample(x * 3) };
        else
            for (int64_t x = 0; x < fWidth; x++)
                row[x] = { sample(x), sample(x), sample(x) };
    }

    TIEBufferedReadStream& fInput;
    const THeader& fHeader;
    TIEBitmap& fBitmap;
    const int fWidth;
    std::vector<uint8_t> fLevels; // of samples, from 0 to 255
    std::vector<uint8_t> fStored;
};

} // namespace

void ReadPXMStream(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly)
{
    const TIEBudgetScope budget(stream, progress);
    constexpr int BufferSize = 65536;
    TIEBufferedReadStream input(stream, paramsOnly ? 2048 : BufferSize);
    THeader header;
    const bool isImage = header.Read(input);
    params.PXM_Comments = header.Comments;
    if (!isImage || header.Maximum <= 0 || header.Maximum > 65535) {
        progress.AbortDamaged("its header can't be read");
        return;
    }
    params.Width = params.OriginalWidth = int(header.Width);
    params.Height = params.OriginalHeight = int(header.Height);
    params.BitsPerSample = header.IsBitmap() ? 1 : header.IsWide() ? 16 : 8;
    params.SamplesPerPixel = header.Samples();
    params.ImageCount = 1;
    params.ColorMap.clear();
    params.UpdateDpi(dpiResetToDefault);
    if (!paramsOnly && !TReader(input, header, bitmap).Read(params.NativePixelFormat, progress))
        progress.AbortDamaged("its pixels are incomplete");
}

bool IsPXMStream(QIODevice& stream)
{
    const qint64 start = stream.pos();
    const bool result = THeader().Read(*std::make_unique<TIEBufferedReadStream>(stream, 1024));
    stream.seek(start);
    return result;
}
