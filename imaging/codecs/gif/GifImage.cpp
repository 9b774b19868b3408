#include "imaging/codecs/gif/GifImage.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/ThreadPool.h"
#include "imaging/bitmap/quantizer/Quantizer.h"
#include "imaging/codecs/lzw/Lzw.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/processing/pixels/TwoColors.h"
#include "platform/ByteReader.h"

namespace {

// What of an image is to be transparent: what has little alpha, or else the pixels of the colour that the record names.
class TTransparency
{
public:
    TTransparency(const TIEBitmap& bitmap, const TIOParams& params)
        : fBitmap(bitmap)
        , fColor(params.GIF_TranspColor)
        , fHasAlpha(bitmap.HasAlphaChannel(true))
        , fRow(size_t(bitmap.Width()))
        , fColors(size_t(bitmap.Width()))
    {
        fIsAny = fHasAlpha;
        for (int y = 0; y < bitmap.Height() && !fIsAny && params.GIF_FlagTranspColor; y++) {
            bitmap.CopyColorRow(y, fColors.data());
            fIsAny = std::ranges::find(fColors, fColor) != fColors.end();
        }
    }

    bool IsAny() const { return fIsAny; }

    void Mark(int y, uint8_t* indexes, uint8_t transparent)
    {
        const std::vector<uint8_t>& row = Row(y);
        for (size_t x = 0; x < row.size(); x++)
            if (row[x])
                indexes[x] = transparent;
    }

    // Colours that nobody sees must not take a place in the palette: a neighbour's stands for them.
    void HideColors(TIEBitmap& colors)
    {
        TRGB visible = FirstVisible(colors);
        for (int y = 0; y < colors.Height(); y++) {
            const std::vector<uint8_t>& row = Row(y);
            TRGB* pixels = colors.Scanline<TRGB>(y);
            for (size_t x = 0; x < row.size(); x++) {
                if (row[x])
                    pixels[x] = visible;
                else
                    visible = pixels[x];
            }
        }
    }

private:
    TRGB FirstVisible(const TIEBitmap& colors)
    {
        for (int y = 0; y < colors.Height(); y++) {
            const std::vector<uint8_t>& row = Row(y);
            if (const auto found = std::ranges::find(row, 0); found != row.end())
                return colors.Scanline<TRGB>(y)[found - row.begin()];
        }
        return {};
    }

    // Not 0 where the row is transparent.
    const std::vector<uint8_t>& Row(int y)
    {
        if (fHasAlpha) {
            fBitmap.CopyAlphaRow(y, fRow.data());
            for (uint8_t& value : fRow)
                value = value < fThreshold;
        } else {
            fBitmap.CopyColorRow(y, fColors.data());
            std::ranges::transform(fColors, fRow.begin(), [this](TRGB color) { return uint8_t(color == fColor); });
        }
        return fRow;
    }

    const TIEBitmap& fBitmap;
    const TRGB fColor;
    const bool fHasAlpha;
    const int fThreshold = IEGlobalSettings().DefaultAlphaThreshold;
    bool fIsAny;
    std::vector<uint8_t> fRow;
    std::vector<TRGB> fColors;
};

TIEBitmap ColorsOf(const TIEBitmap& bitmap)
{
    TIEBitmap colors = bitmap;
    if (!colors.SetPixelFormat(ie24RGB))
        throw std::bad_alloc();
    return colors;
}

} // namespace

TIEGIFImage::TIEGIFImage(const TIEBitmap& bitmap, const TIOParams& params, bool mayLoseColors)
    : fBits(std::clamp(params.BitsPerSample, 1, 8))
{
    if (bitmap.IsEmpty() || !fIndexes.Allocate(bitmap.Width(), bitmap.Height(), ie8p))
        throw EIEException("Bitmap is invalid");
    TTransparency transparency(bitmap, params);
    if (fBits == 1 && TakeTwoColors(bitmap, mayLoseColors)) {
        fBits += transparency.IsAny();
    } else {
        fBits = fBits == 1 ? 8 : fBits;
        const int colors = (1 << fBits) - transparency.IsAny();
        if (!TakeIndexes(bitmap, colors)) {
            TIEBitmap visible;
            if (transparency.IsAny()) {
                visible = ColorsOf(bitmap);
                transparency.HideColors(visible);
            }
            TakeColors(visible.IsEmpty() ? bitmap : visible, colors);
        }
    }
    if (transparency.IsAny()) {
        fTransparentIndex = (1 << fBits) - 1;
        for (int y = 0; y < fIndexes.Height(); y++)
            transparency.Mark(y, fIndexes.Scanline(y), uint8_t(fTransparentIndex));
    }
}

bool TIEGIFImage::TakeTwoColors(const TIEBitmap& bitmap, bool mayLoseColors)
{
    TRGB colors[2];
    auto bits = IEGetTwoColorBitmap(bitmap, colors[0], colors[1]);
    if (!bits) {
        if (!mayLoseColors && bitmap.PixelFormat() != ie1g)
            return false;
        bits = IEMake1BitBitmap(bitmap, colors[0], colors[1], false);
        colors[0] = { 0, 0, 0 };
        colors[1] = { 255, 255, 255 };
    }
    fIndexes.SetPalette(colors);
    for (int y = 0; y < fIndexes.Height(); y++) {
        const uint8_t* packed = bits->Scanline(y);
        uint8_t* indexes = fIndexes.Scanline(y);
        for (int x = 0; x < fIndexes.Width(); x++)
            indexes[x] = packed[x / 8] >> (7 - x % 8) & 1;
    }
    return true;
}

// A paletted image keeps its indexes, unless they need more colours.
bool TIEGIFImage::TakeIndexes(const TIEBitmap& bitmap, int colors)
{
    if (bitmap.PixelFormat() != ie8p)
        return false;
    for (int y = 0; y < bitmap.Height(); y++) {
        const uint8_t* row = bitmap.Scanline(y);
        if (std::any_of(row, row + bitmap.Width(), [=](uint8_t index) { return index >= colors; }))
            return false;
        std::copy_n(row, bitmap.Width(), fIndexes.Scanline(y));
    }
    fIndexes.SetPalette(bitmap.Palette().first(size_t(colors)));
    return true;
}

void TIEGIFImage::TakeColors(const TIEBitmap& bitmap, int colors)
{
    const bool isReady = bitmap.PixelFormat() == ie24RGB;
    const TIEBitmap converted = isReady ? TIEBitmap() : ColorsOf(bitmap);
    const TIEBitmap& source = isReady ? bitmap : converted;
    const TIEQuantizer quantizer(source, fIndexes.Palette(), colors);
    const int threads = IEGlobalSettings().ImageProcThreads(int64_t(source.Width()) * source.Height());
    TIEThreadPool::RunStripes(source.Height(), threads, [&](int first, int end, int) {
        for (int y = first; y < end; y++)
            quantizer.GetRGBIndexes(source.Scanline<TRGB>(y), fIndexes.Scanline(y), source.Width());
    });
}

int TIEGIFImage::NearestIndex(TRGB color) const
{
    return IEFindNearestColor(fIndexes.Palette().first(size_t(1) << fBits), color);
}

void TIEGIFImage::PutTable(QIODevice& stream, const TProgressRec& progress) const
{
    QByteArray table;
    for (const TRGB color : fIndexes.Palette().first(size_t(1) << fBits))
        table.append(char(color.r)).append(char(color.g)).append(char(color.b));
    IECheckedWrite(stream, table.constData(), table.size(), progress);
}

void TIEGIFImage::PutFrame(QIODevice& stream, const TIOParams& params, bool withTable, TProgressRec& progress) const
{
    const int width = fIndexes.Width(), height = fIndexes.Height();
    const auto word = [](int value) { return uint16_t(std::clamp(value, 0, 0xFFFF)); };
    uint8_t head[18] = { 0x21, 0xF9, 4 };
    head[3] = uint8_t(params.GIF_Action << 2 | HasTransparency());
    IEStoreLE16(head + 4, word(params.GIF_DelayTime));
    head[6] = uint8_t(std::max(fTransparentIndex, 0));
    head[8] = 0x2C;
    IEStoreLE16(head + 9, word(params.GIF_XPos));
    IEStoreLE16(head + 11, word(params.GIF_YPos));
    IEStoreLE16(head + 13, word(width));
    IEStoreLE16(head + 15, word(height));
    head[17] = uint8_t((withTable ? 0x80 | (fBits - 1) : 0) | (params.GIF_Interlaced ? 0x40 : 0));
    IECheckedWrite(stream, head, sizeof head, progress);
    if (withTable)
        PutTable(stream, progress);

    TIELZWEncoder encoder(stream, progress, ielzwGIF, fBits);
    struct TPass
    {
        int First, Step;
    };
    constexpr TPass Plain[] = { { 0, 1 } }, Interlaced[] = { { 0, 8 }, { 4, 8 }, { 2, 4 }, { 1, 2 } };
    int done = 0;
    progress.Start(height);
    for (const TPass pass : params.GIF_Interlaced ? std::span<const TPass>(Interlaced) : Plain)
        for (int y = pass.First; y < height; y += pass.Step) {
            encoder.Encode({ fIndexes.Scanline(y), size_t(width) });
            if (!progress.Step(++done))
                return;
        }
    encoder.Finish();
}
