#include "imaging/io/sources/VideoSource.h"

#include "imaging/io/params/IOParams.h"
#include "imaging/io/streams/DecodingBudget.h"
#include "imaging/processing/geometry/Orientation.h"
#include "platform/ByteReader.h"
#include "platform/Module.h"

#include <unistd.h>

namespace {

constexpr double DefaultDelay = 100;

// The decoder would make one up. AVISTREAMHEADER has dwScale and dwRate 20 bytes behind its type.
bool IsAVIWithoutRate(QIODevice& stream)
{
    stream.seek(0);
    const QByteArray head = stream.read(8192);
    const qsizetype type = head.indexOf("vids");
    if (!head.startsWith("RIFF") || type < 8 || head.mid(type - 8, 4) != "strh")
        return false;
    TByteReader fraction = TByteReader(head).Range(size_t(type) + 20, 8);
    return fraction.LE<uint32_t>() == 0 || fraction.LE<uint32_t>() == 0;
}

// A few minutes of a sound video unpack to more than a machine has.
int64_t MemoryForFrames()
{
    return sysconf(_SC_PHYS_PAGES) / 3 * sysconf(_SC_PAGESIZE);
}

} // namespace

int TIEVideoSource::Open(QIODevice& stream, TProgressRec& progress)
{
    const auto& module = LoadModule<TIEVideoModule>();
    if (!module)
        return progress.Abort(module.Problem, iefkUnsupported);
    const bool lacksRate = IsAVIWithoutRate(stream);
    fDecoder = module->MakeDecoder(stream);
    fDecoder->IsStopped = [&progress] { return progress.Aborted(); };
    const TIEVideoDecoder::TOpened opened = fDecoder->Open();
    if (opened != TIEVideoDecoder::Opened)
        return opened == TIEVideoDecoder::UnknownCodec ? progress.AbortUnsupported("the video's codec")
                                                       : progress.AbortDamaged("it holds no video");
    const TIEVideoFacts facts = fDecoder->Facts();
    fDelay = facts.FrameRate > 0 && !lacksRate ? 1000 / facts.FrameRate : DefaultDelay;
    return fDecoder->CountFrames();
}

void TIEVideoSource::ReadFrame(int index, TIEBitmap* bitmap, TIOParams& params, TProgressRec& progress)
{
    const TIEVideoFacts facts = fDecoder->Facts();
    params.AVI_FrameDelayTime = params.MEDIAFILE_FrameDelayTime = fDelay;
    params.GIF_DelayTime = Delay() / 10;
    params.Width = params.OriginalWidth = facts.Size.width();
    params.Height = params.OriginalHeight = facts.Size.height();
    params.BitsPerSample = 8;
    params.SamplesPerPixel = facts.BitCount / 8;
    params.ColorMap.clear();
    params.UpdateDpi(dpiResetToDefault);
    if (!bitmap)
        return;
    if (fBytesKept > MemoryForFrames()) {
        progress.AbortNoMemory();
        return;
    }
    fDecoder->IsStopped = [&progress] { return progress.Aborted(); };
    const QImage frame = fDecoder->Frame(index);
    if (frame.isNull())
        progress.AbortDamaged(QStringLiteral("frame %1 can't be decoded").arg(index + 1));
    if (frame.isNull() || !IEAllocateDecoded(*bitmap, frame.width(), frame.height(), ie24RGB, progress))
        return;
    for (int y = 0; y < frame.height(); ++y)
        std::copy_n(frame.constScanLine(y), 3 * frame.width(), bitmap->Scanline(y));
    IEApplyEXIFOrientation(*bitmap, facts.Orientation);
}

int TIEVideoSource::Delay() const
{
    constexpr double Rounding = 1e-6; // 1000 / 25 may come out just below 40
    return int(std::min(fDelay + Rounding, double(INT_MAX)));
}

void TIEVideoSource::CompleteFrame(TIEMultiBitmap::TFrame& frame)
{
    frame.DelayTime = Delay();
    fBytesKept += int64_t(frame.Bitmap->RowLen()) * frame.Bitmap->Height();
}
