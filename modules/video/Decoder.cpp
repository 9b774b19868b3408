// Finds frame k of a video: by decoding on, or by going to a key frame before its time.
#include "modules/video/Track.h"
#include "modules/video/Video.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include <malloc.h>

namespace {

constexpr qint64 LargestToScan = 256 << 20; // the frames of larger files are taken to come at an even rate
constexpr int NearAhead = 16; // so many frames are decoded rather than sought over

int BitCountOf(int pixelFormat)
{
    switch (pixelFormat) {
    case AV_PIX_FMT_PAL8:
    case AV_PIX_FMT_GRAY8:
        return 8;
    case AV_PIX_FMT_BGRA:
    case AV_PIX_FMT_BGR0:
        return 32;
    default:
        return 24;
    }
}

// The matrix says where the picture's axes point. Only quarter turns and mirroring are taken.
int OrientationOf(const AVStream& video)
{
    const uint8_t* const data = DisplayMatrixOf(video);
    if (!data)
        return 1;
    const auto sign = [data](int index) {
        const int32_t value = reinterpret_cast<const int32_t*>(data)[index];
        return std::abs(double(value)) < 0.5 * 65536 ? 0 : value > 0 ? 1 : -1;
    };
    constexpr int Axes[][4] = { { 1, 0, 0, 1 }, { -1, 0, 0, 1 }, { -1, 0, 0, -1 }, { 1, 0, 0, -1 }, { 0, 1, 1, 0 },
        { 0, 1, -1, 0 }, { 0, -1, -1, 0 }, { 0, -1, 1, 0 } };
    const std::array<int, 4> axes { sign(0), sign(1), sign(3), sign(4) };
    const auto found = std::ranges::find_if(Axes, [&](const int(&each)[4]) { return std::ranges::equal(each, axes); });
    return found == std::end(Axes) ? 1 : int(found - Axes) + 1;
}

class TDecoder : public TIEVideoDecoder
{
public:
    explicit TDecoder(QIODevice& stream)
        : fStream(stream)
    { }
    ~TDecoder() override
    {
        fVideo.Codec.reset();
        malloc_trim(0); // its pictures were many and large
    }

    TOpened Open() override
    {
        if (const TOpened opened = Rewind(); opened != Opened)
            return opened;
        const AVStream& video = fVideo.Stream();
        const AVRational rate = video.avg_frame_rate.num > 0 ? video.avg_frame_rate : video.r_frame_rate;
        fFacts.Size = { video.codecpar->width, video.codecpar->height };
        fFacts.Orientation = OrientationOf(video);
        if (fFacts.Orientation > 4)
            fFacts.Size.transpose();
        fFacts.BitCount = BitCountOf(video.codecpar->format);
        fFacts.FrameRate = rate.num > 0 && rate.den > 0 ? av_q2d(rate) : 0;
        return Opened;
    }

    TIEVideoFacts Facts() const override { return fFacts; }

    int CountFrames() override
    {
        // AVI files tell only the order of decoding.
        fHasTimes =
            !(fVideo.Stream().codecpar->video_delay > 0 && qstrcmp(fVideo.Input.Format->iformat->name, "avi") == 0);
        if (fStream.size() > LargestToScan && EstimateFrames())
            return fFrameCount;
        ScanFrames();
        return Rewind() == Opened ? fFrameCount : 0;
    }

    QImage Frame(int index) override
    {
        const bool isNear = fCurrent != Lost && index >= fCurrent && index - fCurrent <= NearAhead;
        if (!(!isNear && fHasTimes && SeekTo(index)) && !CountTo(index)) {
            fCurrent = Lost;
            return {};
        }
        return ToImage(TFrameConverter::Exact, { fVideo.Frame->width, fVideo.Frame->height });
    }

    std::optional<double> Next(bool hurries) override
    {
        fVideo.Codec->skip_frame = hurries ? AVDISCARD_NONREF : AVDISCARD_DEFAULT;
        return fVideo.PlayNext([this] { return Stopped(); },
            [this](const AVFrame&) { return fFacts.FrameRate > 0 ? 1 / fFacts.FrameRate : 0.04; });
    }

    QImage Picture() override { return ToImage(TFrameConverter::Quick, SeenSize()); }

private:
    static constexpr int Lost = INT_MAX;

    // With square pixels: those of discs and camcorders are narrow or wide. Nothing is scaled down for that.
    QSize SeenSize() const
    {
        constexpr double Narrowest = 0.25, Widest = 4;
        const AVFrame& frame = *fVideo.Frame;
        const AVRational pixel =
            av_guess_sample_aspect_ratio(fVideo.Input.Format.get(), &fVideo.Stream(), fVideo.Frame.get());
        const double shape = pixel.num > 0 && pixel.den > 0 ? av_q2d(pixel) : 1;
        const QSize seen(int(std::lround(frame.width * std::max(shape, 1.0))),
            int(std::lround(frame.height / std::min(shape, 1.0))));
        const bool isSound =
            shape >= Narrowest && shape <= Widest && int64_t(seen.width()) * seen.height() <= TTrack::MostPixels;
        return isSound ? seen : QSize(frame.width, frame.height);
    }

    // Into rows of FFmpeg's own, which have room for what its scaler writes behind them.
    QImage ToImage(int flags, QSize size)
    {
        const AVFrame& frame = *fVideo.Frame;
        TOwned<AVFrame> colors = MakeFrame(size.width(), size.height(), AV_PIX_FMT_BGR24);
        if (!colors || !fConverter.Convert(frame, *colors, flags))
            return {};
        const auto free = [](void* data) { TFfmpegDeleter()(static_cast<AVFrame*>(data)); };
        AVFrame* const rows = colors.release();
        return QImage(rows->data[0], rows->width, rows->height, rows->linesize[0], QImage::Format_BGR888, free, rows);
    }

    bool Stopped() const { return IsStopped && IsStopped(); }
    bool DecodeNext()
    {
        return fVideo.DecodeNext([this] { return Stopped(); });
    }

    TOpened Rewind()
    {
        const TTrack::TOpened opened = fVideo.Open(fStream, AVMEDIA_TYPE_VIDEO);
        fCurrent = opened == TTrack::Opened ? -1 : Lost;
        return opened == TTrack::Opened ? Opened : opened == TTrack::UnknownCodec ? UnknownCodec : NoVideo;
    }

    void ScanFrames()
    {
        const TOwned<AVPacket> packet(av_packet_alloc());
        fTimes.clear();
        while (fVideo.Input.ReadPacket(fVideo.Index(), *packet) && !Stopped())
            if (packet->size > 0 && !(packet->flags & AV_PKT_FLAG_DISCARD))
                fTimes.push_back(packet->pts);
        fFrameCount = int(fTimes.size());
        std::ranges::sort(fTimes);
        if (fTimes.empty() || fTimes.front() == AV_NOPTS_VALUE || std::ranges::adjacent_find(fTimes) != fTimes.end())
            fHasTimes = false;
    }

    bool EstimateFrames()
    {
        const AVStream& video = fVideo.Stream();
        const double seconds = video.duration > 0 ? double(video.duration) * av_q2d(video.time_base)
                                                  : double(fVideo.Input.Format->duration) / AV_TIME_BASE;
        const double count = video.nb_frames > 0 ? double(video.nb_frames) : std::round(seconds * fFacts.FrameRate);
        fFrameCount = int(std::clamp(count, 0.0, double(INT_MAX - 1)));
        return fFrameCount > 0 && fFacts.FrameRate > 0;
    }

    // Frame `index` is the first one from this time on.
    int64_t TimeOf(int index) const
    {
        if (!fTimes.empty())
            return fTimes[std::min(size_t(index), fTimes.size() - 1)];
        const AVStream& video = fVideo.Stream();
        const double start = video.start_time == AV_NOPTS_VALUE ? 0 : double(video.start_time);
        return std::llround(std::ceil(start + (index - 0.5) / fFacts.FrameRate / av_q2d(video.time_base)));
    }

    bool CountTo(int index)
    {
        if (index < fCurrent && Rewind() != Opened)
            return false;
        for (; fCurrent < index; ++fCurrent)
            if (!DecodeNext())
                return false;
        return true;
    }

    // Some containers land behind the frame, or where no key frame comes before it: then from further back.
    bool SeekTo(int index)
    {
        const int64_t time = TimeOf(index);
        fCurrent = Lost;
        for (int64_t back = 0; fVideo.Codec && back < index && !Stopped(); back = back * 4 + NearAhead) {
            if (av_seek_frame(
                    fVideo.Input.Format.get(), fVideo.Index(), TimeOf(index - int(back)), AVSEEK_FLAG_BACKWARD)
                < 0)
                return false;
            avcodec_flush_buffers(fVideo.Codec.get());
            bool hasKeyFrame = false, isDecoded;
            do {
                isDecoded = DecodeNext();
                hasKeyFrame |= isDecoded && IsKeyFrame(*fVideo.Frame);
            } while (isDecoded && fVideo.Frame->best_effort_timestamp < time);
            const int64_t end = fTimes.empty() ? TimeOf(index + 1) : time + 1;
            if (isDecoded && hasKeyFrame && fVideo.Frame->best_effort_timestamp < end) {
                fCurrent = index;
                return true;
            }
        }
        return false;
    }

    QIODevice& fStream;
    TTrack fVideo;
    TFrameConverter fConverter;
    TIEVideoFacts fFacts;
    std::vector<int64_t> fTimes; // of all frames, in the order in which they are shown
    bool fHasTimes = false;
    int fFrameCount = 0;
    int fCurrent = Lost; // the frame that was decoded last
};

} // namespace

std::unique_ptr<TIEVideoDecoder> MakeVideoDecoder(QIODevice& stream)
{
    return std::make_unique<TDecoder>(stream);
}
