// Finds frame k of a video: by decoding on, or by going to a key frame before its time.
#include "modules/video/Ffmpeg.h"
#include "modules/video/Video.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

constexpr int64_t MostPixels = 16384 * 8192;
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

class TDecoder : public TTimedDecoder
{
public:
    explicit TDecoder(QIODevice& stream)
        : fStream(stream)
    { }

    TOpened Open() override
    {
        if (const TOpened opened = Rewind(); opened != Opened)
            return opened;
        const AVStream& video = Video();
        const AVRational rate = video.avg_frame_rate.num > 0 ? video.avg_frame_rate : video.r_frame_rate;
        fFacts.Size = { video.codecpar->width, video.codecpar->height };
        fFacts.BitCount = BitCountOf(video.codecpar->format);
        fFacts.FrameRate = rate.num > 0 && rate.den > 0 ? av_q2d(rate) : 0;
        // AVI files tell only the order of decoding.
        fHasTimes = !(video.codecpar->video_delay > 0 && qstrcmp(fInput.Format->iformat->name, "avi") == 0);
        if (fStream.size() > LargestToScan && EstimateFrames())
            return Opened;
        ScanFrames();
        return Rewind();
    }

    TIEVideoFacts Facts() const override { return fFacts; }

    QImage Frame(int index) override
    {
        const bool isNear = fCurrent != Lost && index >= fCurrent && index - fCurrent <= NearAhead;
        if (!(!isNear && fHasTimes && SeekTo(index)) && !CountTo(index)) {
            fCurrent = Lost;
            return {};
        }
        fColors = MakeFrame(fFrame->width, fFrame->height, AV_PIX_FMT_BGR24);
        if (!fColors || !fConverter.Convert(*fFrame, *fColors))
            return {};
        return QImage(fColors->data[0], fColors->width, fColors->height, fColors->linesize[0], QImage::Format_BGR888);
    }

    int IndexAt(double seconds) const override
    {
        constexpr double Rounding = 0.002; // seconds
        double index = std::round(seconds * fFacts.FrameRate);
        if (fHasTimes && !fTimes.empty()) {
            const double time = double(fTimes.front()) + (seconds + Rounding) / av_q2d(Video().time_base);
            index = double(
                std::ranges::upper_bound(fTimes, time, {}, [](int64_t at) { return double(at); }) - fTimes.begin() - 1);
        }
        return int(std::max(0.0, std::min(index, fFacts.FrameCount - 1.0)));
    }

private:
    static constexpr int Lost = INT_MAX;

    AVStream& Video() const { return *fInput.Format->streams[fIndex]; }
    bool Stopped() const { return IsStopped && IsStopped(); }

    // Not every container can seek, but each can be opened again.
    TOpened Rewind()
    {
        fCurrent = Lost;
        fCodec.reset();
        if (!fInput.Open(fStream, VideoContainers) || !FindStreams())
            return NoVideo;
        fIndex = av_find_best_stream(fInput.Format.get(), AVMEDIA_TYPE_VIDEO, -1, -1, nullptr, 0);
        if (fIndex < 0)
            return NoVideo;
        const AVCodec* const codec = avcodec_find_decoder(Video().codecpar->codec_id);
        TOwned<AVCodecContext> context(avcodec_alloc_context3(codec));
        if (!codec || avcodec_parameters_to_context(context.get(), Video().codecpar) < 0)
            return UnknownCodec;
        context->max_pixels = MostPixels;
        context->thread_count = 4;
        context->pkt_timebase = Video().time_base;
        if (avcodec_open2(context.get(), codec, nullptr) < 0)
            return UnknownCodec;
        fCodec = std::move(context);
        fCurrent = -1;
        return Opened;
    }

    // That decodes a few frames too.
    bool FindStreams() const
    {
        std::vector<AVDictionary*> options(fInput.Format->nb_streams);
        for (AVDictionary*& option : options)
            av_dict_set_int(&option, "max_pixels", MostPixels, 0);
        const int result = avformat_find_stream_info(fInput.Format.get(), options.data());
        for (AVDictionary*& option : options)
            av_dict_free(&option);
        return result >= 0;
    }

    void ScanFrames()
    {
        while (fInput.ReadPacket(fIndex, *fPacket) && !Stopped())
            if (fPacket->size > 0 && !(fPacket->flags & AV_PKT_FLAG_DISCARD))
                fTimes.push_back(fPacket->pts);
        fFacts.FrameCount = int(fTimes.size());
        std::ranges::sort(fTimes);
        if (fTimes.empty() || fTimes.front() == AV_NOPTS_VALUE || std::ranges::adjacent_find(fTimes) != fTimes.end())
            fHasTimes = false;
    }

    bool EstimateFrames()
    {
        const double seconds = Video().duration > 0 ? double(Video().duration) * av_q2d(Video().time_base)
                                                    : double(fInput.Format->duration) / AV_TIME_BASE;
        const double count = Video().nb_frames > 0 ? double(Video().nb_frames) : std::round(seconds * fFacts.FrameRate);
        fFacts.FrameCount = int(std::clamp(count, 0.0, double(INT_MAX - 1)));
        return fFacts.FrameCount > 0 && fFacts.FrameRate > 0;
    }

    // Frame `index` is the first one from this time on.
    int64_t TimeOf(int index) const
    {
        if (!fTimes.empty())
            return fTimes[std::min(size_t(index), fTimes.size() - 1)];
        const double start = Video().start_time == AV_NOPTS_VALUE ? 0 : double(Video().start_time);
        return std::llround(std::ceil(start + (index - 0.5) / fFacts.FrameRate / av_q2d(Video().time_base)));
    }

    bool DecodeNext()
    {
        while (!Stopped()) {
            const int received = avcodec_receive_frame(fCodec.get(), fFrame.get());
            if (received >= 0 || received == AVERROR_EOF)
                return received >= 0;
            const bool hasMore = fInput.ReadPacket(fIndex, *fPacket); // a damaged packet is passed over
            if (hasMore && fPacket->size == 0)
                continue;
            if (avcodec_send_packet(fCodec.get(), hasMore ? fPacket.get() : nullptr) < 0 && !hasMore
                && received == AVERROR(EAGAIN))
                return false;
        }
        return false;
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
        for (int64_t back = 0; fCodec && back < index && !Stopped(); back = back * 4 + NearAhead) {
            if (av_seek_frame(fInput.Format.get(), fIndex, TimeOf(index - int(back)), AVSEEK_FLAG_BACKWARD) < 0)
                return false;
            avcodec_flush_buffers(fCodec.get());
            bool hasKeyFrame = false, isDecoded;
            do {
                isDecoded = DecodeNext();
                hasKeyFrame |= isDecoded && fFrame->key_frame;
            } while (isDecoded && fFrame->best_effort_timestamp < time);
            const int64_t end = fTimes.empty() ? TimeOf(index + 1) : time + 1;
            if (isDecoded && hasKeyFrame && fFrame->best_effort_timestamp < end) {
                fCurrent = index;
                return true;
            }
        }
        return false;
    }

    QIODevice& fStream;
    TInput fInput;
    TOwned<AVCodecContext> fCodec;
    const TOwned<AVPacket> fPacket { av_packet_alloc() };
    const TOwned<AVFrame> fFrame { av_frame_alloc() };
    TOwned<AVFrame> fColors;
    TFrameConverter fConverter;
    TIEVideoFacts fFacts;
    std::vector<int64_t> fTimes; // of all frames, in the order in which they are shown
    bool fHasTimes = false;
    int fIndex = -1; // of the video among the streams
    int fCurrent = Lost; // the frame in fFrame
};

} // namespace

std::unique_ptr<TTimedDecoder> MakeVideoDecoder(QIODevice& stream)
{
    return std::make_unique<TDecoder>(stream);
}
