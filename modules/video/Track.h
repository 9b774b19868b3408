// The pictures or the sound of a film, decoded in turn. All inline, for any module.
#pragma once

#include "modules/video/Ffmpeg.h"

#include <vector>

class TTrack
{
public:
    enum TOpened : uint8_t { Opened, Absent, UnknownCodec };

    // At its beginning; again too, since not every container can seek.
    TOpened Open(QIODevice& file, AVMediaType kind)
    {
        Codec.reset();
        fNextTime = fShift = 0;
        if (!Input.Open(file, Containers) || !FindStreams())
            return Absent;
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
    template <typename TStopped> bool DecodeNext(const TStopped& stopped)
    {
        while (!stopped()) {
            const int received = avcodec_receive_frame(Codec.get(), Frame.get());
            if (received >= 0 || received == AVERROR_EOF)
                return received >= 0;
            const bool hasMore = Input.ReadPacket(fIndex, *fPacket);
            if (hasMore && fPacket->size == 0)
                continue;
            if (avcodec_send_packet(Codec.get(), hasMore ? fPacket.get() : nullptr) < 0 && !hasMore
                && received == AVERROR(EAGAIN))
                return false;
        }
        return false;
    }

    // When the frame just decoded is seen or heard: seconds from the film's beginning. For all frames in turn: those
    // that tell no time, or an impossible one, as in joined films, where it begins anew, follow the one before.
    double TakeTime(double duration)
    {
        constexpr double Disorder = 1, Day = 86400; // seconds
        const AVFormatContext& format = *Input.Format;
        const double end = format.duration > 0 ? double(format.duration) / AV_TIME_BASE : Day;
        double time = fNextTime;
        if (Frame->best_effort_timestamp != AV_NOPTS_VALUE)
            time = double(Frame->best_effort_timestamp) * av_q2d(Stream().time_base) + fShift
                - (format.start_time == AV_NOPTS_VALUE ? 0 : double(format.start_time) / AV_TIME_BASE);
        if (time < fNextTime - Disorder || time > end + Disorder) {
            fShift += fNextTime - time;
            time = fNextTime;
        }
        fNextTime = time + duration;
        return time;
    }

    TInput Input;
    TOwned<AVCodecContext> Codec;
    const TOwned<AVFrame> Frame { av_frame_alloc() };

private:
    static constexpr const char* Containers = "avi,mov,matroska,asf,mpeg,mpegts,mpegvideo";
    static constexpr int64_t MostPixels = 16384 * 8192;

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
    double fNextTime = 0, fShift = 0; // seconds
};
