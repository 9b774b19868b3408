#include "imaging/codecs/gif/GifAnimation.h"

#include "imaging/codecs/gif/GifCodec.h"
#include "imaging/codecs/gif/GifImage.h"
#include "imaging/codecs/gif/GifStructure.h"
#include "imaging/io/params/AnimationLoops.h"
#include "imaging/io/streams/BufferedReadStream.h"
#include "imaging/processing/pixels/PixelMaps.h"
#include "platform/ByteReader.h"
#include "platform/Streams.h"

TIEGIFAnimationWriter::TIEGIFAnimationWriter(QIODevice& stream, QSize screen)
    : fStream(stream)
    , fStart(stream.pos())
    , fScreen(screen)
{ }

void TIEGIFAnimationWriter::AddFrame(const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
{
    constexpr int Largest = 0xFFFF, Transparent = 0, Opaque = 255;
    const QSize size(bitmap.Width(), bitmap.Height()), whole = size.expandedTo(fScreen);
    if (fIsBlank && params.GIF_XPos == 0 && params.GIF_YPos == 0 && size != whole) {
        TIEBitmap filled = bitmap;
        const int alpha = bitmap.HasAlphaChannel(true) ? Transparent : Opaque;
        IECheckMemory((bitmap.PixelFormat() != ie8p || filled.SetPixelFormat(ie24RGB)) // which has white
            && filled.Resize(whole.width(), whole.height(), clWhite, alpha));
        AddFrame(filled, params, progress);
        return;
    }
    fWidth = std::max(fWidth, bitmap.Width() + std::max(params.GIF_XPos, 0));
    fHeight = std::max(fHeight, bitmap.Height() + std::max(params.GIF_YPos, 0));
    if (fWidth > Largest || fHeight > Largest) {
        progress.AbortUnsupported("GIF of more than 65,535 pixels a side");
        return;
    }
    fIsBlank = params.GIF_Action == ioGIF_DrawBackground;
    if (fStream.pos() > fStart) {
        TIEGIFImage(bitmap, params, false).PutFrame(fStream, params, true, progress);
        return;
    }

    // The first image is a complete file, taken apart where the others join.
    const int loops = IEAnimationLoops(params);
    QByteArray loop("\x21\xFF\x0BNETSCAPE2.0\x03\x01\0\0\0", loops < 0 ? 0 : 19);
    if (loops > 0)
        IEStoreLE16(loop.data() + 16, uint16_t(loops));
    TIEMemoryStream file;
    WriteGIFStream(file, bitmap, params, progress);
    if (progress.Aborted())
        return;
    file.seek(0);
    TIEBufferedReadStream input(file);
    TIEGIFStructure structure;
    if (!structure.Read(input) || structure.Frames.empty()) {
        IEAbortWriting(file, progress);
        return;
    }
    const QByteArrayView bytes(file.data());
    const qint64 afterTable = TIEGIFStructure::HeaderSize + structure.Table.Size();
    const qint64 afterFrame = structure.Frames[0].End;
    for (const QByteArrayView part :
        { bytes.first(afterTable), QByteArrayView(loop), bytes.sliced(afterTable, afterFrame - afterTable) })
        IECheckedWrite(fStream, part.data(), part.size(), progress);
    fEnd = bytes.sliced(afterFrame).toByteArray();
}

void TIEGIFAnimationWriter::Finish(TProgressRec& progress)
{
    constexpr int PlaceOfSize = 6;
    IECheckedWrite(fStream, fEnd.constData(), fEnd.size(), progress);
    const qint64 end = fStream.pos();
    char size[4];
    IEStoreLE16(size, uint16_t(fWidth));
    IEStoreLE16(size + 2, uint16_t(fHeight));
    fStream.seek(fStart + PlaceOfSize);
    IECheckedWrite(fStream, size, sizeof size, progress);
    fStream.seek(end);
}
