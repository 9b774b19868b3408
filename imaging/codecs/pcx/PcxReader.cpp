#include "imaging/bitmap/Bitmap.h"
#include "imaging/codecs/pcx/PcxCodec.h"
#include "imaging/codecs/pcx/PcxHeader.h"
#include "imaging/codecs/pcx/PcxRunLength.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/streams/BufferedReadStream.h"
#include "imaging/io/streams/DecodingBudget.h"

#include <QIODevice>

namespace {

using TColors = std::array<TRGB, 256>;

// 256 colours stand behind the image, after a mark.
TColors TrailingPalette(TIEBufferedReadStream& input, const TIEPCXHeader& header)
{
    constexpr int Entries = 256, GrayLevels = 2;
    constexpr char Mark = 12;
    TColors colors;
    for (size_t i = 0; i < Entries; i++)
        colors[i] = { uint8_t(i), uint8_t(i), uint8_t(i) };
    input.Seek(std::max<int64_t>(input.Size() - Entries * 3 - 1, TIEPCXHeader::Size));
    const QByteArray trailer = input.Bytes(Entries * 3 + 1);
    if (trailer.size() == Entries * 3 + 1 && (trailer[0] == Mark || header.PaletteInfo != GrayLevels))
        for (qsizetype i = 0; i < Entries; i++)
            colors[size_t(i)] = { uint8_t(trailer[i * 3 + 3]), uint8_t(trailer[i * 3 + 2]),
                uint8_t(trailer[i * 3 + 1]) };
    input.Seek(TIEPCXHeader::Size);
    return colors;
}

void FillParams(const TIEPCXHeader& header, const TColors& colors, TIOParams& params)
{
    params.ImageCount = 1;
    params.PCX_Version = header.Version;
    params.PCX_Compression = header.RunLength ? ioPCX_RLE : ioPCX_UNCOMPRESSED;
    params.Width = params.OriginalWidth = header.Width;
    params.Height = params.OriginalHeight = header.Height;
    // Some writers store the size of the screen there.
    if (header.DpiX == header.Width || header.DpiY == header.Height)
        params.UpdateDpi(dpiResetToDefault);
    else
        params.UpdateDpi(header.DpiX, header.DpiY);
    const bool isPaletted = header.Bits < 8 || header.Planes == 1;
    params.BitsPerSample = isPaletted ? header.BitsOfPixel() : 8;
    params.SamplesPerPixel = isPaletted ? 1 : header.Planes;
    params.ColorMap.clear();
    if (isPaletted)
        params.ColorMap.assign(colors.begin(), colors.begin() + (1 << header.BitsOfPixel()));
}

// An index in each byte, made of the bits that every plane has for the pixel.
void CollectIndexes(const TIEPCXHeader& header, const uint8_t* line, uint8_t* indexes)
{
    const int perByte = 8 / header.Bits, mask = (1 << header.Bits) - 1;
    for (int plane = 0; plane < header.Planes; plane++, line += header.LineSize)
        for (int x = 0; x < header.Width; x++) {
            const int value = line[x / perByte] >> (perByte - 1 - x % perByte) * header.Bits & mask;
            indexes[x] = uint8_t((plane ? indexes[x] : 0) | value << plane * header.Bits);
        }
}

void StoreRow(const TIEPCXHeader& header, const TColors& colors, const uint8_t* line, TIEBitmap& bitmap, int y)
{
    if (bitmap.PixelFormat() == ie1g) {
        std::copy_n(line, (header.Width + 7) / 8, bitmap.Scanline(y));
        return;
    }
    TRGB* row = bitmap.Scanline<TRGB>(y);
    if (header.Bits == 8 && header.Planes >= 3) {
        const uint8_t *red = line, *green = line + header.LineSize, *blue = line + header.LineSize * 2;
        for (int x = 0; x < header.Width; x++)
            row[x] = { blue[x], green[x], red[x] };
        return;
    }
    std::vector<uint8_t> indexes;
    if (header.Bits < 8) {
        indexes.resize(size_t(header.Width));
        CollectIndexes(header, line, indexes.data());
        line = indexes.data();
    }
    for (int x = 0; x < header.Width; x++)
        row[x] = colors[line[x]];
}

// False when the image is not complete.
bool ReadPixels(TIEBufferedReadStream& input, const TIEPCXHeader& header, const TColors& colors, TIEBitmap& bitmap,
    TProgressRec& progress)
{
    const TIEPixelFormat format = header.BitsOfPixel() == 1 ? ie1g : ie24RGB;
    if (input.Left() == 0 || !IEAllocateDecoded(bitmap, header.Width, header.Height, format, progress))
        return false;
    std::vector<uint8_t> lines(size_t(header.LineSize) * size_t(header.Planes));
    TIEPCXRunLengthDecoder decoder(input);
    progress.Start(header.Height);
    for (int y = 0; y < header.Height; y++) {
        const size_t count =
            header.RunLength ? decoder.Decode(lines) : size_t(input.Read(lines.data(), int64_t(lines.size())));
        if (count == 0)
            return false;
        std::fill(lines.begin() + ptrdiff_t(count), lines.end(), uint8_t(0));
        StoreRow(header, colors, lines.data(), bitmap, y);
        if (count < lines.size() || !progress.Step(y + 1))
            return false;
    }
    return true;
}

} // namespace

void ReadPCXStream(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly)
{
    const TIEBudgetScope budget(stream, progress);
    constexpr int BufferSize = 65536;
    TIEBufferedReadStream input(stream, paramsOnly ? 1024 : BufferSize, true);
    uint8_t bytes[TIEPCXHeader::Size];
    TIEPCXHeader header;
    if (input.Read(bytes, sizeof bytes) != sizeof bytes || !header.Read(bytes)) {
        progress.AbortDamaged("its header can't be read");
        return;
    }
    TColors colors = {};
    if (header.BitsOfPixel() == 8)
        colors = TrailingPalette(input, header);
    else
        std::ranges::copy(header.Palette, colors.begin());
    FillParams(header, colors, params);
    if (!paramsOnly && !ReadPixels(input, header, colors, bitmap, progress))
        progress.AbortDamaged("its pixels are incomplete");
}
