// The pictures or the sound of a film, decoded in turn.
#pragma once

#include "modules/video/RunningTime.h"

class TTrack
{
public:
    enum TOpened : uint8_t { Opened, Absent, UnknownCodec };

    // At its beginning; again too, since not every container can seek.
    TOpened Open(QIODevice& file, AVMediaType kind)
    {
        Codec.reset();
        fNextTime = 0;
        if (!Input.Open(file, Containers) || !FindStreams())
            return Absent;
        fRunningTime.Begin(*Input.Format);
        fIndex = av_find_best_stream(Input.Format.get(), kind, -1, -1, nullptr, 0);
        if (fIndex < 0)
            return Absent;
        const AVCodec* const codec = avcodec_find_decoder(Stream().codecpar->codec_id);
        TOwned<AVCodecContext> context(avcodec_alloc_context3(codec));
        if (!codec || avcodec_parameters_to_context(context.get(), Stream().codecpar) < 0)
            return UnknownCodec;
        context->max_pixels = MostPixels;
        context->thread_count = 4;
        context->pkt_timebase = Stream().time_base;
        if (avcodec_open2(context.get(), codec, nullptr) < 0)
            return UnknownCodec;
        Codec = std::move(context);
        return Opened;
    }

    AVStream& Stream() const { return *Input.Format->streams[fIndex]; }
    int Index() const { return fIndex; }

    // Into Frame. False at the end; a damaged packet is passed over.
    template <typename TStopped> bool DecodeNext(const TStopped& stopped, const TInput::TSee& see = {})
    {
        while (!stopped()) {
            const int received = avcodec_receive_frame(Codec.get(), Frame.get());
            if (received >= 0 || received == AVERROR_EOF)
                return received >= 0;
            const bool hasMore = Input.ReadPacket(fIndex, *fPacket, see);
            if (hasMore && fPacket->size == 0)
                continue;
            if (avcodec_send_packet(Codec.get(), hasMore ? fPacket.get() : nullptr) < 0 && !hasMore
                && received == AVERROR(EAGAIN))
                return false;
        }
        return false;
    }

    // For all frames in turn, from the first: when the next one is seen or heard, in seconds from the film's beginning.
    // One that doesn't tell follows the one before.
    template <typename TStopped, typename TDuration>
    std::optional<double> PlayNext(const TStopped& stopped, const TDuration& durationOf)
    {
        if (!DecodeNext(stopped,
                [this](AVPacket& each) { fRunningTime.Mend(each, *Input.Format->streams[each.stream_index]); }))
            return {};
        if (Frame->best_effort_timestamp != AV_NOPTS_VALUE)
            fNextTime = double(Frame->best_effort_timestamp) * av_q2d(Stream().time_base);
        return std::exchange(fNextTime, fNextTime + durationOf(*Frame));
    }

    TInput Input;
    TOwned<AVCodecContext> Codec;
    const TOwned<AVFrame> Frame { av_frame_alloc() };

    static constexpr int64_t MostPixels = 16384 * 8192;

private:
    static constexpr const char* Containers = "avi,mov,matroska,asf,mpeg,mpegts,mpegvideo";

    // That decodes a few frames too.
    bool FindStreams() const
    {
        std::vector<AVDictionary*> options(Input.Format->nb_streams);
        for (AVDictionary*& option : options)
            av_dict_set_int(&option, "max_pixels", MostPixels, 0);
        const int result = avformat_find_stream_info(Input.Format.get(), options.data());
        for (AVDictionary*& option : options)
            av_dict_free(&option);
        return result >= 0;
    }

    const TOwned<AVPacket> fPacket { av_packet_alloc() };
    int fIndex = -1; // among the file's streams
    TRunningTime fRunningTime;
    double fNextTime = 0; // seconds
};
