#include "imaging/codecs/gif/GifOptimizer.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/codecs/gif/GifAnimation.h"
#include "imaging/codecs/gif/GifReader.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/streams/BufferedReadStream.h"
#include "imaging/io/streams/DecodingBudget.h"
#include "imaging/io/streams/StreamHelpers.h"
#include "platform/SafeFile.h"
#include "platform/Streams.h"

namespace {

constexpr QRgb Clear = 0;
constexpr int PicturesHeld = 3;

// The screen as a frame leaves it. What is transparent is Clear.
struct TPicture
{
    QImage Pixels;
    int DelayTime = 0;

    const QRgb* Row(int y) const { return reinterpret_cast<const QRgb*>(Pixels.constScanLine(y)); }
};

struct TChange
{
    QRect Area;
    bool Uncovers = false; // which only a cleared screen can show

    bool IsWhole() const { return Uncovers || Area.right() < 1 || Area.bottom() < 1; }
};

TChange ChangeOf(const TPicture& before, const TPicture& after)
{
    TChange change;
    for (int y = 0; y < after.Pixels.height(); ++y)
        for (int x = 0; x < after.Pixels.width(); ++x)
            if (before.Row(y)[x] != after.Row(y)[x]) {
                if (!change.Area.contains(x, y))
                    change.Area |= QRect(x, y, 1, 1);
                change.Uncovers |= after.Row(y)[x] == Clear;
            }
    return change;
}

// With what lies `below` already as transparent. Nothing when one table can't hold its colours.
std::optional<TIEBitmap> Indexed(const TPicture& picture, const QRect& area, const TPicture* below, int& bits)
{
    TIEBitmap bitmap(area.width(), area.height(), ie8p);
    std::vector<TRGB> palette;
    QHash<QRgb, uint8_t> indexes;
    bool isAnyClear = false;
    for (int y = 0; y < area.height(); ++y)
        for (int x = 0; x < area.width(); ++x) {
            const QRgb color = picture.Row(area.y() + y)[area.x() + x];
            if (color == Clear || (below && color == below->Row(area.y() + y)[area.x() + x])) {
                isAnyClear = true;
                bitmap.AlphaChannel().Scanline(y)[x] = 0;
                continue;
            }
            if (!indexes.contains(color)) {
                indexes.insert(color, uint8_t(palette.size()));
                palette.push_back({ uint8_t(qBlue(color)), uint8_t(qGreen(color)), uint8_t(qRed(color)) });
            }
            bitmap.Scanline(y)[x] = indexes[color];
        }
    if (palette.size() + isAnyClear > 256)
        return {};
    bits = std::max(2, int(std::bit_width(palette.size() + isAnyClear - 1)));
    bitmap.SetPalette(palette);
    if (isAnyClear)
        bitmap.AlphaChannel().SyncFull();
    return bitmap;
}

TIEGIFStructure StructureOf(const QByteArray& file)
{
    TIEBlockStream stream(file);
    TIEBufferedReadStream input(stream);
    TIEGIFStructure structure;
    if (!structure.Read(input) || structure.Frames.empty())
        throw EIEException("This is no GIF image.");
    return structure;
}

class TOptimizer
{
public:
    TOptimizer(const QByteArray& source, TProgressRec& progress)
        : fSource(source)
        , fFile(StructureOf(source))
        , fSize(fFile.Width, fFile.Height)
        , fProgress(progress)
    {
        for (const TIEGIFFrame& frame : fFile.Frames)
            fSize = fSize.expandedTo({ frame.X + frame.Width, frame.Y + frame.Height });
    }

    // The source itself where a picture that it builds up has too many colours to be stored in one frame, and where it
    // is smaller.
    QByteArray Run()
    {
        if (!IEClaimDecoded(fSize.width(), fSize.height(), PicturesHeld * 32, fProgress))
            return {};
        const int count = int(fFile.Frames.size());
        TPicture before, now = Read(0);
        TChange toNow;
        for (int index = 0; index < count && !fProgress.Aborted(); ++index) {
            const bool isLast = index + 1 == count;
            TPicture next = isLast ? now : Read(index + 1);
            if (fProgress.Aborted())
                break;
            const TChange toNext = isLast ? TChange() : ChangeOf(now, next);
            const bool clears = isLast ? index > 0 && toNow.IsWhole() : toNext.IsWhole();
            // Only its own area is cleared after a frame.
            if (!Write(now, toNow.IsWhole() || toNext.Uncovers ? now.Pixels.rect() : toNow.Area,
                    toNow.IsWhole() ? nullptr : &before, clears))
                return fSource;
            before = std::exchange(now, std::move(next));
            toNow = toNext;
        }
        fWriter.Finish(fProgress);
        if (fProgress.Aborted())
            return {};
        const QByteArray result = WithLoopsOfSource(fTarget.data());
        return result.size() < fSource.size() ? result : fSource;
    }

private:
    TPicture Read(int index)
    {
        TIEBlockStream stream(fSource);
        TIEBitmap bitmap;
        TIOParams params;
        params.SetImageIndex(index);
        fReader.Read(stream, bitmap, params, fProgress);
        if (fProgress.Aborted())
            return {};
        QImage pixels = bitmap.ToQImage().convertToFormat(QImage::Format_ARGB32_Premultiplied).copy({ {}, fSize });
        if (pixels.isNull())
            throw std::bad_alloc();
        return { pixels, params.GIF_DelayTime };
    }
    bool Write(const TPicture& picture, const QRect& area, const TPicture* below, bool clears)
    {
        TIOParams params;
        std::optional<TIEBitmap> frame = Indexed(picture, area, below, params.BitsPerSample);
        if (!frame && !(frame = Indexed(picture, area, nullptr, params.BitsPerSample)))
            return false;
        params.GIF_XPos = area.x();
        params.GIF_YPos = area.y();
        params.GIF_DelayTime = picture.DelayTime;
        params.GIF_Comments = fFile.Comments;
        params.GIF_Action = clears ? ioGIF_DrawBackground : ioGIF_DontRemove;
        fWriter.AddFrame(*frame, params, fProgress);
        return true;
    }
    QByteArray WithLoopsOfSource(QByteArray file) const
    {
        QByteArray loops;
        for (const auto& [begin, end] : fFile.Loops)
            loops += fSource.mid(begin, end - begin);
        const auto [begin, end] = StructureOf(file).Loops.at(0);
        return file.replace(begin, end - begin, loops);
    }

    const QByteArray& fSource;
    const TIEGIFStructure fFile;
    QSize fSize;
    TProgressRec& fProgress;
    TIEGIFReader fReader;
    TIEMemoryStream fTarget;
    TIEGIFAnimationWriter fWriter { fTarget };
};

} // namespace

void OptimizeAnimatedGif(const QString& sourceFile, const QString& targetFile, std::atomic<bool>* stop)
{
    std::atomic<bool> own = false, &aborting = stop ? *stop : own;
    TIEFailure failure;
    TProgressRec progress(aborting);
    progress.Failure = &failure;
    QFile file(sourceFile);
    const QByteArray source = IEOpenForReading(file, progress) ? file.readAll() : QByteArray();
    const QByteArray result = aborting ? QByteArray() : TOptimizer(source, progress).Run();
    if (aborting ? !failure.Reason.isEmpty() : !IEReplaceFile(targetFile, result, &failure.Reason))
        throw EIEException(failure.Reason.toStdString());
}
