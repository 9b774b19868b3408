#include "imaging/codecs/gif/GifReader.h"

#include "imaging/codecs/gif/GifCodec.h"
#include "imaging/io/params/AnimationLoops.h"
#include "imaging/io/streams/BufferedReadStream.h"
#include "imaging/io/streams/DecodingBudget.h"

namespace {

constexpr int BufferSize = 65536;
constexpr int PictureBits = 32; // colours and alpha plane

void StoreBits(const uint8_t* indexes, uint8_t* row, int width)
{
    for (int x = 0; x < width; x++)
        row[x / 8] = uint8_t(row[x / 8] | (indexes[x] & 1) << (7 - x % 8));
}

// The frame alone, as it is stored.
bool StoreFrame(const TIEGIFPixels& pixels, const TIEGIFFrame& frame, TIEBitmap& bitmap, bool native)
{
    const TIEPixelFormat format = pixels.IsBlackAndWhite() ? ie1g : native ? ie8p : ie24RGB;
    bitmap.FreeImage();
    if (!bitmap.Allocate(frame.Width, frame.Height, format))
        return false;
    if (format == ie8p)
        bitmap.SetPalette(std::span(pixels.Colors).first(size_t(pixels.ColorCount)));
    TIEBitmap* alpha = frame.HasTransparency ? &bitmap.AlphaChannel() : nullptr;
    for (int y = 0; y < frame.Height; y++) {
        const uint8_t* indexes = pixels.Row(y);
        if (format == ie1g)
            StoreBits(indexes, bitmap.Scanline(y), frame.Width);
        else if (format == ie8p)
            std::copy_n(indexes, frame.Width, bitmap.Scanline(y));
        else
            std::transform(indexes, indexes + frame.Width, bitmap.Scanline<TRGB>(y),
                [&](uint8_t index) { return pixels.Colors[index]; });
        if (alpha)
            std::transform(indexes, indexes + frame.Width, alpha->Scanline(y),
                [&](uint8_t index) { return uint8_t(index == frame.TransparentIndex ? 0 : 255); });
    }
    if (alpha) {
        alpha->SetFull(false);
        if (!bitmap.HasAlphaChannel(true))
            bitmap.RemoveAlphaChannel();
    }
    return true;
}

} // namespace

void TIEGIFReader::Read(
    QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly)
{
    TIEBufferedReadStream input(stream, BufferSize, true);
    if (fFile.Frames.empty() && (!fFile.Read(input) || fFile.Frames.empty())) {
        progress.AbortDamaged("it holds no frame");
        return;
    }
    const int count = int(fFile.Frames.size());
    params.ImageCount = count;
    if (params.GIF_RAWLoad && params.ImageIndex >= count)
        return;
    const int index = std::clamp(params.ImageIndex, 0, count - 1);
    const TIEGIFFrame& frame = fFile.Frames[size_t(index)];
    ReadParams(input, frame, params);

    const bool alone = params.GIF_RAWLoad || count == 1;
    if (!alone) { // what the record tells is the picture, not the frame
        const QSize size = ScreenSize(index);
        params.Width = params.OriginalWidth = size.width();
        params.Height = params.OriginalHeight = size.height();
        params.GIF_XPos = params.GIF_YPos = 0;
        params.GIF_Action = ioGIF_DrawBackground;
    }
    if (paramsOnly)
        return;
    bool complete;
    if (alone) {
        TIEGIFPixels pixels;
        complete = progress.Report(0) && IEClaimDecoded(frame.Width, frame.Height, PictureBits, progress)
            && pixels.Read(input, fFile, frame) && progress.Report(50)
            && (StoreFrame(pixels, frame, bitmap, params.NativePixelFormat) || progress.AbortNoMemory())
            && pixels.Complete;
    } else {
        if (!IEClaimDecoded(params.Width, params.Height, PictureBits, progress))
            return;
        complete = ShowFrame(input, index, TRGB2TColor(params.GIF_Background), progress);
        fScreen.CopyTo(bitmap, params.NativePixelFormat);
    }
    if (!complete)
        progress.AbortDamaged("a frame is incomplete");
    if (!bitmap.HasAlphaChannel())
        params.GIF_FlagTranspColor = false; // a colour that isn't used must not become transparent in another file
    input.Seek(fFile.End + 1);
}

// In milliseconds. A frame that tells none stays as long as the one before.
int TIEGIFReader::DelayAfter(int hundredths)
{
    if (hundredths > 0)
        fLastDelay = hundredths * 10;
    return fLastDelay;
}

void TIEGIFReader::CompleteFrame(TIEMultiBitmap::TFrame& frame)
{
    frame.DelayTime = DelayAfter(frame.Params->GIF_DelayTime);
    frame.Background = TRGB2TColor(frame.Params->GIF_Background);
    fHighestFormat = std::max(fHighestFormat, frame.Bitmap->PixelFormat());
    if (frame.Bitmap->PixelFormat() != fHighestFormat)
        frame.Bitmap->SetPixelFormat(fHighestFormat);
}

void TIEGIFReader::ReadParams(TIEBufferedReadStream& input, const TIEGIFFrame& frame, TIOParams& params) const
{
    const std::array<TRGB, 256> fileColors = IEReadGIFColors(input, fFile.Table);
    const std::array<TRGB, 256> colors = frame.Table.Bits ? IEReadGIFColors(input, frame.Table) : fileColors;
    const int bits = frame.Table.Bits ? frame.Table.Bits : fFile.Table.Bits;
    params.GIF_Version = fFile.Version;
    params.GIF_WinWidth = fFile.Width;
    params.GIF_WinHeight = fFile.Height;
    params.GIF_Ratio = fFile.Ratio;
    params.GIF_Background = fileColors[size_t(fFile.BackgroundIndex)];
    params.GIF_Comments = fFile.Comments;
    params.GIF_XPos = frame.X;
    params.GIF_YPos = frame.Y;
    params.GIF_DelayTime = frame.DelayTime;
    IESetAnimationLoops(
        params, fFile.Frames.size() > 1 ? fFile.LoopCount : 0); // what frames are added to runs for ever
    params.GIF_Action = frame.Action;
    params.GIF_Interlaced = frame.Interlaced;
    params.GIF_FlagTranspColor = frame.HasTransparency;
    params.GIF_TranspColor = colors[frame.TransparentIndex];
    params.Width = params.OriginalWidth = frame.Width;
    params.Height = params.OriginalHeight = frame.Height;
    params.SamplesPerPixel = 1;
    params.BitsPerSample = std::max(bits, 1);
    params.ColorMap.assign(colors.begin(), colors.begin() + (bits ? 1 << bits : 0));
    params.UpdateDpi(dpiResetToDefault);
}

// Frames may be larger than the screen that the file states.
QSize TIEGIFReader::ScreenSize(int frameIndex) const
{
    QSize size(fFile.Width, fFile.Height);
    for (int i = 0; i <= frameIndex; i++)
        size = size.expandedTo(QSize(fFile.Frames[size_t(i)].Width, fFile.Frames[size_t(i)].Height));
    return size;
}

// False when a frame is damaged; what could be decoded is on the screen.
bool TIEGIFReader::ShowFrame(TIEBufferedReadStream& input, int index, TColor background, TProgressRec& progress)
{
    if (index < fShownFrame || fShownFrame < 0) {
        fScreen = {};
        fShownFrame = -1;
    }
    const int count = int(fFile.Frames.size());
    while (fShownFrame < index) {
        const int next = fShownFrame + 1;
        const TIEGIFFrame& frame = fFile.Frames[size_t(next)];
        const QSize size = QSize(fFile.Width, fFile.Height).expandedTo(QSize(frame.Width, frame.Height));
        TIEGIFPixels pixels;
        fShownFrame = -1; // for the next call, if this one fails
        const bool hasScreen = next > 0 || IEClaimDecoded(size.width(), size.height(), PictureBits, progress);
        if (!hasScreen || !IEClaimDecoded(frame.Width, frame.Height, 8, progress)
            || !progress.Report(next * 100 / count) || !pixels.Read(input, fFile, frame))
            return false;
        if (!fScreen.Enlarge(size, background))
            return progress.AbortNoMemory();
        fScreen.Draw(pixels, frame);
        if (!pixels.Complete)
            return false;
        fShownFrame = next;
    }
    return true;
}

void ReadGIFStream(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly)
{
    const TIEBudgetScope budget(stream, progress);
    TIEGIFReader().Read(stream, bitmap, params, progress, paramsOnly);
}

bool IsGIFStream(QIODevice& stream)
{
    return stream.size() - stream.pos() > TIEGIFStructure::HeaderSize && stream.peek(3) == "GIF";
}

int IEGIFFrameCount(QIODevice& stream)
{
    const qint64 start = stream.pos();
    TIEGIFStructure file;
    {
        TIEBufferedReadStream input(stream, BufferSize, true);
        file.Read(input);
    }
    stream.seek(start);
    return int(file.Frames.size());
}
