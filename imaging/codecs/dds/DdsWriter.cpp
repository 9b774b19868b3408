#include "imaging/codecs/dds/DdsCodec.h"

#include "imaging/bitmap/Bitmap.h"
#include "platform/ByteReader.h"

namespace {

// DDS_HEADER, behind the signature, as 32-bit words.
QByteArray Header(uint32_t width, uint32_t height, bool hasAlpha)
{
    constexpr uint32_t HasSizeAndPitch = 0x100F, IsRGB = 0x40, HasAlpha = 0x1, IsTexture = 0x1000;
    const std::pair<int, uint32_t> words[] = { { 1, 124 }, { 2, HasSizeAndPitch }, { 3, height }, { 4, width },
        { 5, width * 4 }, { 19, 32 }, { 20, hasAlpha ? IsRGB | HasAlpha : IsRGB }, { 22, 32 }, { 23, 0xFF0000 },
        { 24, 0xFF00 }, { 25, 0xFF }, { 26, hasAlpha ? 0xFF000000 : 0 }, { 27, IsTexture } };
    QByteArray header = QByteArray("DDS ").leftJustified(128, '\0');
    for (const auto& [index, value] : words)
        IEStoreLE32(header.data() + 4 * index, value);
    return header;
}

} // namespace

void WriteDDSStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams&, TProgressRec& progress)
{
    const auto width = size_t(bitmap.Width());
    const QByteArray header = Header(uint32_t(width), uint32_t(bitmap.Height()), bitmap.HasAlphaChannel(true));
    IECheckedWrite(stream, header.constData(), header.size(), progress);
    std::vector<TRGB> colors(width);
    std::vector<uint8_t> alpha(width);
    std::vector<TRGBA> row(width);
    progress.Start(bitmap.Height());
    for (int y = 0; y < bitmap.Height() && progress.Step(y); y++) {
        bitmap.CopyColorRow(y, colors.data());
        bitmap.CopyAlphaRow(y, alpha.data());
        for (size_t x = 0; x < width; x++)
            row[x] = { colors[x].b, colors[x].g, colors[x].r, alpha[x] };
        IECheckedWrite(stream, row.data(), qint64(width * sizeof(TRGBA)), progress);
    }
}
