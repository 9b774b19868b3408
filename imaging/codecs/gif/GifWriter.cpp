#include "imaging/codecs/gif/GifCodec.h"
#include "imaging/codecs/gif/GifImage.h"
#include "imaging/io/params/IOParams.h"
#include "platform/ByteReader.h"

namespace {

// A block holds at most 255 bytes; a long line takes several. Nothing where there is no text: programs refuse an
// extension without blocks.
QByteArray CommentExtension(const QStringList& lines)
{
    constexpr qsizetype Longest = 255;
    QByteArray blocks;
    for (const QString& line : lines) {
        const QByteArray text = line.toUtf8();
        for (qsizetype i = 0; i < text.size(); i += Longest) {
            const QByteArray block = text.mid(i, Longest);
            blocks.append(char(block.size())).append(block);
        }
    }
    return blocks.isEmpty() ? blocks : "\x21\xFE" + blocks + '\0';
}

} // namespace

void WriteGIFStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
{
    constexpr char Trailer = 0x3B;
    const int width = bitmap.Width() + std::max(params.GIF_XPos, 0);
    const int height = bitmap.Height() + std::max(params.GIF_YPos, 0);
    if (width > 0xFFFF || height > 0xFFFF) {
        progress.AbortUnsupported("GIF of more than 65,535 pixels a side");
        return;
    }
    params.BitsPerSample = std::min(params.BitsPerSample, 8);
    const TIEGIFImage image(bitmap, params, true);
    params.GIF_FlagTranspColor |= image.HasTransparency();

    uint8_t header[13] = { 'G', 'I', 'F', '8', '9', 'a' };
    IEStoreLE16(header + 6, uint16_t(width));
    IEStoreLE16(header + 8, uint16_t(height));
    header[10] = uint8_t(0x80 | (image.Bits() - 1) << 4 | (image.Bits() - 1));
    header[11] = uint8_t(image.NearestIndex(params.GIF_Background));
    IECheckedWrite(stream, header, sizeof header, progress);
    image.PutTable(stream, progress);
    image.PutFrame(stream, params, false, progress);
    const QByteArray end = CommentExtension(params.GIF_Comments).append(Trailer);
    IECheckedWrite(stream, end.constData(), end.size(), progress);
}
