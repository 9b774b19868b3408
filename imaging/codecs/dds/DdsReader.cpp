#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/ThreadPool.h"
#include "imaging/codecs/dds/DdsCodec.h"
#include "imaging/codecs/dds/DdsHeader.h"
#include "imaging/io/metadata/MetadataBlocks.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/streams/DecodingBudget.h"

#include <QIODevice>

#include <bit>

namespace {

void DecodeBlockRow(const uint8_t* blocks, const TDdsLayout& layout, TIEBitmap& bitmap, int top)
{
    const int rows = std::min(4, bitmap.Height() - top);
    for (int left = 0; left < bitmap.Width(); left += 4, blocks += layout.BlockSize) {
        TRGBA pixels[16];
        layout.Decoder(blocks, pixels);
        const int columns = std::min(4, bitmap.Width() - left);
        for (int y = 0; y < rows; y++)
            std::copy_n(pixels + 4 * y, columns, bitmap.Scanline<TRGBA>(top + y) + left);
    }
}

// The values of one channel, from its bits in a pixel to a byte.
class TChannel
{
public:
    TChannel(uint32_t mask, uint8_t valueWithoutMask)
    {
        const int bits = std::popcount(mask);
        const int used = std::min(bits, 8);
        fShift = mask ? std::countr_zero(mask) + bits - used : 0;
        fMask = (1u << used) - 1;
        fLevels[0] = mask ? 0 : valueWithoutMask;
        for (uint32_t value = 1; value <= fMask; value++)
            fLevels[value] = uint8_t(value * 255 / fMask);
    }
    uint8_t operator()(uint32_t pixel) const { return fLevels[pixel >> fShift & fMask]; }

private:
    int fShift;
    uint32_t fMask;
    std::array<uint8_t, 256> fLevels = {};
};

class TPlainPixels
{
public:
    explicit TPlainPixels(const TDdsLayout& layout)
        : fBytes(layout.BytesPerPixel)
        , fRed(layout.Masks[0], 0)
        , fGreen(layout.Masks[layout.IsGray ? 0 : 1], 0)
        , fBlue(layout.Masks[layout.IsGray ? 0 : 2], 0)
        , fAlpha(layout.Masks[3], 255)
    { }

    void DecodeRow(const uint8_t* from, TRGBA* to, int width) const
    {
        for (int x = 0; x < width; x++) {
            uint32_t pixel = 0;
            for (int i = 0; i < fBytes; i++)
                pixel |= uint32_t(*from++) << (8 * i);
            to[x] = { fBlue(pixel), fGreen(pixel), fRed(pixel), fAlpha(pixel) };
        }
    }

private:
    int fBytes;
    TChannel fRed, fGreen, fBlue, fAlpha;
};

void DecodeRows(const QByteArray& data, const TDdsLayout& layout, TIEBitmap& bitmap)
{
    const qint64 rowSize = layout.RowSize(bitmap.Width());
    const int rows = int(data.size() / rowSize);
    const TPlainPixels pixels(layout);
    const int threads = IEGlobalSettings().ImageProcThreads(int64_t(bitmap.Width()) * bitmap.Height());
    TIEThreadPool::RunStripes(rows, threads, [&](int first, int end, int) {
        for (int row = first; row < end; row++) {
            const auto* from = reinterpret_cast<const uint8_t*>(data.constData()) + row * rowSize;
            if (layout.Decoder)
                DecodeBlockRow(from, layout, bitmap, 4 * row);
            else
                pixels.DecodeRow(from, bitmap.Scanline<TRGBA>(row), bitmap.Width());
        }
    });
}

// Goes to the smallest level that is still as large as wanted. Its size.
QSize SkipLargerLevels(QIODevice& stream, const TDdsHeader& header, QSize wanted)
{
    QSize size = header.Size;
    for (int level = 1; level < header.Levels && !header.IsVolume; level++) {
        const QSize next(std::max(size.width() / 2, 1), std::max(size.height() / 2, 1));
        if (next.width() < wanted.width() || next.height() < wanted.height())
            break;
        if (!stream.seek(stream.pos() + qint64(header.LevelBytes(level - 1))))
            break;
        size = next;
    }
    return size;
}

bool ReadPixels(QIODevice& stream, const TDdsHeader& header, TIEBitmap& bitmap, const TIOParams& params,
    const TProgressRec& progress)
{
    stream.seek(stream.pos() + qint64(header.PictureOffset(std::clamp(params.ImageIndex, 0, header.Count - 1))));
    const QSize size = SkipLargerLevels(stream, header, IESizeToLoad(params, header.Size));
    const qint64 rowSize = header.Layout.RowSize(size.width());
    const qint64 needed = rowSize * header.Layout.RowCount(size.height());
    const QByteArray data = stream.read(std::clamp<qint64>(stream.size() - stream.pos(), 0, needed));
    bitmap.RemoveAlphaChannel();
    if (data.size() < rowSize || !IEAllocateDecoded(bitmap, size.width(), size.height(), ie32RGB, progress))
        return false;
    DecodeRows(data, header.Layout, bitmap);
    return data.size() == needed;
}

} // namespace

void ReadDDSStream(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly)
{
    const TIEBudgetScope budget(stream, progress);
    TDdsHeader header;
    if (!header.Read(stream)) {
        progress.AbortDamaged("its header can't be read");
        return;
    }
    if (!header.Layout.IsKnown()) {
        progress.AbortUnsupported("DDS with floating-point or other special pixels");
        return;
    }
    params.ImageCount = header.Count;
    params.BitsPerSample = 8;
    params.SamplesPerPixel = header.Layout.IsGray ? 1 : 3;
    params.Width = params.OriginalWidth = header.Size.width();
    params.Height = params.OriginalHeight = header.Size.height();
    params.ColorMap.clear();
    params.UpdateDpi(dpiResetToDefault);
    if (paramsOnly)
        return;
    if (!ReadPixels(stream, header, bitmap, params, progress))
        progress.AbortDamaged("its pixels are incomplete");
    if (bitmap.IsEmpty())
        return;
    IEFinishPicture(bitmap, params);
    params.SamplesPerPixel = bitmap.ChannelCount();
}

bool IsDDSStream(QIODevice& stream)
{
    return stream.peek(4) == "DDS ";
}

int IEDDSFrameCount(QIODevice& stream)
{
    const qint64 start = stream.pos();
    TDdsHeader header;
    const int count = header.Read(stream) ? header.Count : 0;
    stream.seek(start);
    return count;
}
