#include "imaging/bitmap/Bitmap.h"
#include "imaging/codecs/tga/TgaCodec.h"
#include "imaging/codecs/tga/TgaExtension.h"
#include "imaging/codecs/tga/TgaHeader.h"
#include "imaging/codecs/tga/TgaRunLength.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/streams/BufferedReadStream.h"
#include "imaging/io/streams/DecodingBudget.h"

#include <QIODevice>

namespace {

// Five bits for each channel, blue in the lowest.
TRGB ColorOfWord(uint16_t word)
{
    const auto channel = [=](int shift) { return uint8_t(((word >> shift & 31) * 255 + 15) / 31); };
    return { channel(0), channel(5), channel(10) };
}

class TReader
{
public:
    TReader(TIEBufferedReadStream& input, const TIETGAHeader& header)
        : fInput(input)
        , fHeader(header)
    { }

    void ReadColorMap(TIOParams& params);
    bool ReadPixels(TIEBitmap& bitmap, TProgressRec& progress); // false: the image is not complete

private:
    bool HasGrayAndAlpha() const { return fHeader.Type == TIETGAHeader::Gray && fHeader.Depth == 16; }
    bool HasAlpha() const
    {
        return fHeader.Depth == 32 || HasGrayAndAlpha()
            || (fHeader.Depth > 1 && fHeader.Depth <= 8 && fHeader.ColorBits == 32);
    }
    void StoreColors(const uint8_t* stored, TRGB* row) const;
    void StoreAlpha(const uint8_t* stored, uint8_t* row) const;
    int Index(const uint8_t* stored, int x) const
    {
        return fHeader.Depth == 8 ? stored[x] : stored[x / 2] >> (x & 1 ? 0 : 4) & 15;
    }

    TIEBufferedReadStream& fInput;
    const TIETGAHeader& fHeader;
    std::array<TRGB, 256> fPalette = {};
    std::array<uint8_t, 256> fPaletteAlpha;
};

void TReader::ReadColorMap(TIOParams& params)
{
    params.ColorMap.clear();
    params.TGA_GrayLevel = !fHeader.HasColorMap && fHeader.Depth == 8;
    fPaletteAlpha.fill(255);
    if (!fHeader.HasColorMap) {
        const int last = (1 << std::min(fHeader.Depth, 8)) - 1;
        for (int i = 0; i <= last; i++)
            fPalette[size_t(i)].b = fPalette[size_t(i)].g = fPalette[size_t(i)].r = uint8_t(i * 255 / last);
        return;
    }
    // What the map leaves out has the colours of a cube with 3 bits of red, 3 of green and 2 of blue.
    for (size_t i = 0; i < fPalette.size(); i++)
        fPalette[i] = { uint8_t(i % 4 * 64 + 60), uint8_t(i / 4 % 8 * 32 + 28), uint8_t(i / 32 * 32 + 28) };
    const int size = fHeader.BytesOfColor();
    const QByteArray entries = fInput.Bytes(int64_t(fHeader.ColorCount) * size);
    for (int i = 0; i < fHeader.ColorCount && size > 1; i++) {
        const size_t index = size_t(fHeader.FirstColor + i);
        if (index >= fPalette.size() || (i + 1) * size > entries.size())
            break;
        const auto* entry = reinterpret_cast<const uint8_t*>(entries.constData()) + i * size;
        fPalette[index] = size == 2 ? ColorOfWord(IELoadLE16(entry)) : TRGB { entry[0], entry[1], entry[2] };
        if (size == 4)
            fPaletteAlpha[index] = entry[3];
    }
    params.ColorMap.assign(fPalette.begin(), fPalette.begin() + std::min(fHeader.ColorCount, 256));
}

void TReader::StoreColors(const uint8_t* stored, TRGB* row) const
{
    const int width = fHeader.Width;
    if (HasGrayAndAlpha()) {
        for (int x = 0; x < width; x++)
            row[x] = { stored[x * 2], stored[x * 2], stored[x * 2] };
    } else if (fHeader.Depth <= 8) {
        for (int x = 0; x < width; x++)
            row[x] = fPalette[size_t(Index(stored, x))];
    } else if (fHeader.Depth == 16) {
        for (int x = 0; x < width; x++)
            row[x] = ColorOfWord(IELoadLE16(stored + x * 2));
    } else if (fHeader.Depth == 24) {
        std::memcpy(row, stored, size_t(width) * 3);
    } else {
        for (int x = 0; x < width; x++)
            row[x] = { stored[x * 4], stored[x * 4 + 1], stored[x * 4 + 2] };
    }
    if (fHeader.RightToLeft)
        std::reverse(row, row + width);
}

void TReader::StoreAlpha(const uint8_t* stored, uint8_t* row) const
{
    const int width = fHeader.Width, bytes = fHeader.Depth / 8;
    if (fHeader.Depth <= 8)
        for (int x = 0; x < width; x++)
            row[x] = fPaletteAlpha[size_t(Index(stored, x))];
    else
        for (int x = 0; x < width; x++)
            row[x] = stored[x * bytes + bytes - 1];
    if (fHeader.RightToLeft)
        std::reverse(row, row + width);
}

bool TReader::ReadPixels(TIEBitmap& bitmap, TProgressRec& progress)
{
    const int width = fHeader.Width, height = fHeader.Height;
    if (fInput.Left() == 0
        || !IEAllocateDecoded(bitmap, width, height, fHeader.Depth == 1 ? ie1g : ie24RGB, progress, HasAlpha()))
        return false;
    TIEBitmap* const alpha = HasAlpha() ? &bitmap.AlphaChannel() : nullptr;
    std::vector<uint8_t> stored(fHeader.BytesOfRow());
    TIETGARunLengthDecoder decoder(fInput, fHeader.BytesOfUnit());
    bool complete = true, isVisible = false;
    progress.Start(height);
    for (int i = 0; i < height && complete; i++) {
        const int y = fHeader.TopDown ? i : height - 1 - i;
        const size_t count =
            fHeader.RunLength ? decoder.Decode(stored) : size_t(fInput.Read(stored.data(), int64_t(stored.size())));
        if (count == 0)
            return false;
        std::fill(stored.begin() + ptrdiff_t(count), stored.end(), uint8_t(0));
        if (fHeader.Depth == 1)
            std::ranges::copy(stored, bitmap.Scanline(y));
        else
            StoreColors(stored.data(), bitmap.Scanline<TRGB>(y));
        if (alpha) {
            uint8_t* const row = alpha->Scanline(y);
            StoreAlpha(stored.data(), row);
            isVisible = isVisible || std::any_of(row, row + width, [](uint8_t value) { return value > 0; });
        }
        complete = count == stored.size() && progress.Step(i + 1);
    }
    if (alpha) {
        alpha->SetFull(false);
        if (!isVisible || !bitmap.HasAlphaChannel(true)) // a fourth byte that means nothing
            bitmap.RemoveAlphaChannel();
    }
    return complete;
}

void FillParams(const TIETGAHeader& header, TIOParams& params)
{
    params.TGA_XPos = header.X;
    params.TGA_YPos = header.Y;
    params.TGA_Compressed = header.RunLength;
    params.Width = params.OriginalWidth = header.Width;
    params.Height = params.OriginalHeight = header.Height;
    params.ImageCount = 1;
    params.BitsPerSample = header.Depth == 16 ? 5 : std::min(header.Depth, 8);
    params.SamplesPerPixel = header.Depth <= 8 ? 1 : header.Depth == 32 ? 4 : 3;
    params.UpdateDpi(dpiResetToDefault);
}

} // namespace

void ReadTGAStream(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly)
{
    const TIEBudgetScope budget(stream, progress);
    constexpr int BufferSize = 65536;
    TIEBufferedReadStream input(stream, paramsOnly ? 1024 : BufferSize, true);
    uint8_t bytes[TIETGAHeader::Size];
    TIETGAHeader header;
    if (input.Read(bytes, sizeof bytes) != sizeof bytes || !header.Read(bytes)) {
        progress.AbortDamaged("its header can't be read");
        return;
    }
    IEReadTGAExtension(input, params);
    input.Seek(sizeof bytes);
    params.TGA_Descriptor = input.Bytes(header.TextLength);
    if (params.TGA_Descriptor.endsWith('\0'))
        params.TGA_Descriptor.chop(1);
    FillParams(header, params);
    TReader reader(input, header);
    reader.ReadColorMap(params);
    if (!paramsOnly && !reader.ReadPixels(bitmap, progress))
        progress.AbortDamaged("its pixels are incomplete");
}

bool IsTGAStream(QIODevice& stream)
{
    const QByteArray bytes = stream.peek(TIETGAHeader::Size);
    return bytes.size() == TIETGAHeader::Size
        && TIETGAHeader().Read(reinterpret_cast<const uint8_t*>(bytes.constData()));
}
