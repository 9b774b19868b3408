#include "imaging/processing/pixels/ColorRows.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/pixels/PixelMaps.h"
#include "platform/ColorText.h"

namespace {

void ExpandBits(const uint8_t* bits, TRGB* colors, int width)
{
    static constexpr auto Expanded = [] {
        std::array<std::array<TRGB, 8>, 256> table = {};
        for (size_t byte = 0; byte < 256; ++byte)
            for (size_t bit = 0; bit < 8; ++bit)
                if (byte & (0x80 >> bit))
                    table[byte][bit] = { 255, 255, 255 };
        return table;
    }();
    for (int i = 0; i < width / 8; ++i)
        colors = std::copy_n(Expanded[bits[i]].begin(), 8, colors);
    if (width % 8)
        std::copy_n(Expanded[bits[width / 8]].begin(), width % 8, colors);
}

template <typename Level> void StretchLevels(const TIEBitmap& bitmap, int row, TRGB* colors)
{
    const double black = IETrunc(bitmap.BlackValue), white = IETrunc(bitmap.WhiteValue);
    const Level* levels = bitmap.Scanline<Level>(row);
    for (int x = 0; x < bitmap.Width(); ++x) {
        const uint8_t gray = black == white ? uint8_t(levels[x] >> (8 * sizeof(Level) - 8))
                                            : IELimit255(IETrunc((levels[x] - black) / (white - black) * 255));
        colors[x] = { gray, gray, gray };
    }
}

} // namespace

TRGB IEResolvedRGB(TColor color)
{
    return TColor2TRGB(IEResolveColor(color));
}

const TRGB* IEGetRowAs24(const TIEBitmap& bitmap, int row, TRGB* buffer, bool copyRow)
{
    const TIEPixelFormat format = bitmap.PixelFormat();
    if (format == ie1g)
        ExpandBits(bitmap.Scanline(row), buffer, bitmap.Width());
    else if (format == ie8g)
        StretchLevels<uint8_t>(bitmap, row, buffer);
    else if (format == ie16g)
        StretchLevels<uint16_t>(bitmap, row, buffer);
    else if (format != ie24RGB || copyRow)
        bitmap.CopyColorRow(row, buffer);
    return format == ie24RGB ? bitmap.Scanline<TRGB>(row) : buffer;
}

void IEGetRowAsGray(const TIEBitmap& bitmap, int row, TRGB* buffer, uint8_t* levels)
{
    const int width = bitmap.Width();
    const auto convert = [&](const auto* pixels, auto gray) {
        IERunVectorised([=] { std::transform(pixels, pixels + width, levels, gray); });
    };
    switch (bitmap.PixelFormat()) {
    case ie8g:
        return convert(bitmap.Scanline(row), std::identity());
    case ie16g:
        return convert(bitmap.Scanline<uint16_t>(row), [](uint16_t level) { return uint8_t(level >> 8); });
    case ie32f:
        return convert(bitmap.Scanline<float>(row), [](float level) { return IELimit255(IETrunc(level * 255)); });
    default:
        return convert(IEGetRowAs24(bitmap, row, buffer), TIEGrayWeights());
    }
}

const TIEBitmap& IEBitmapAs24(const TIEBitmap& bitmap, TIEBitmap& copy)
{
    if (bitmap.PixelFormat() == ie24RGB)
        return bitmap;
    copy.FreeImage();
    copy.SetPixelFormat(ie24RGB);
    if (!copy.CopyAndConvertFormat(bitmap) && !bitmap.IsEmpty())
        IERaiseNoMemory();
    return copy;
}

void IEConvert1To24(const TIEBitmap& source, TIEBitmap& dest, const TIEProgressEvent& onProgress)
{
    if (!source.CheckFormat_Exception({ ie1g }))
        return;
    TIEBitmap result = IEWorkBitmap(source.Width(), source.Height(), ie24RGB);
    IEForRows(TIEArea::Of(source), onProgress,
        [&](int row) { ExpandBits(source.Scanline(row), result.Scanline<TRGB>(row), source.Width()); });
    if (const TIEBitmap* alpha = source.AlphaChannelOpt())
        result.AlphaChannel().AssignEx(*alpha);
    dest.SwitchTo(result);
}

void IEConvertTBitmap1To24(const QImage& source, QImage& dest, const TIEProgressEvent& onProgress)
{
    dest = source.convertToFormat(QImage::Format_BGR888);
    if (onProgress)
        onProgress(100);
}

void IESetGrayPalette(QImage& image)
{
    QList<QRgb> ramp;
    for (int level = 0; level < 256; ++level)
        ramp.append(qRgb(level, level, level));
    image.setColorTable(ramp);
}

bool IEIsGrayPalette(const QImage& image)
{
    for (int level = 0; level < std::min(image.colorCount(), 256); ++level)
        if ((image.color(level) | 0xFF000000) != qRgb(level, level, level))
            return false;
    return true;
}
