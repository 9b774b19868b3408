// FFmpeg's objects with owners, and its input and output on Qt's streams.
#pragma once

#include <QIODevice>

#include <functional>
#include <memory>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/pixdesc.h>
#include <libswscale/swscale.h>
}

struct TFfmpegDeleter
{
    void operator()(AVCodecContext* codec) const { avcodec_free_context(&codec); }
    void operator()(AVFormatContext* format) const { avformat_close_input(&format); } // of either direction
    void operator()(AVFrame* frame) const { av_frame_free(&frame); }
    void operator()(AVPacket* packet) const { av_packet_free(&packet); }
    void operator()(SwsContext* scaler) const { sws_freeContext(scaler); }
    void operator()(AVIOContext* io) const
    {
        av_freep(&io->buffer);
        avio_context_free(&io);
    }
};

template <typename T> using TOwned = std::unique_ptr<T, TFfmpegDeleter>;

// What FFmpeg 8 has under other names than the versions before. Null when there is none.
#if LIBAVCODEC_VERSION_MAJOR < 62
inline const uint8_t* DisplayMatrixOf(const AVStream& video)
{
    return av_stream_get_side_data(&video, AV_PKT_DATA_DISPLAYMATRIX, nullptr);
}
inline const AVPixelFormat* PixelFormatsOf(const AVCodec& encoder)
{
    return encoder.pix_fmts;
}
inline bool IsKeyFrame(const AVFrame& frame)
{
    return frame.key_frame;
}
#else
inline const uint8_t* DisplayMatrixOf(const AVStream& video)
{
    const AVCodecParameters& codec = *video.codecpar;
    const AVPacketSideData* const matrix =
        av_packet_side_data_get(codec.coded_side_data, codec.nb_coded_side_data, AV_PKT_DATA_DISPLAYMATRIX);
    return matrix ? matrix->data : nullptr;
}
inline const AVPixelFormat* PixelFormatsOf(const AVCodec& encoder)
{
    const void* formats = nullptr;
    avcodec_get_supported_config(nullptr, &encoder, AV_CODEC_CONFIG_PIX_FORMAT, 0, &formats, nullptr);
    return static_cast<const AVPixelFormat*>(formats);
}
inline bool IsKeyFrame(const AVFrame& frame)
{
    return frame.flags & AV_FRAME_FLAG_KEY;
}
#endif

inline TOwned<AVIOContext> MakeIO(QIODevice& device, bool forWriting)
{
    constexpr int BufferSize = 65536;
    const auto read = [](void* stream, uint8_t* data, int size) {
        const qint64 count = static_cast<QIODevice*>(stream)->read(reinterpret_cast<char*>(data), size);
        return count > 0 ? int(count) : AVERROR_EOF;
    };
    const auto write = [](void* stream, auto* data, int size) {
        const qint64 count = static_cast<QIODevice*>(stream)->write(reinterpret_cast<const char*>(data), size);
        return count == size ? size : AVERROR(EIO);
    };
    const auto seek = [](void* data, int64_t offset, int from) -> int64_t {
        QIODevice& stream = *static_cast<QIODevice*>(data);
        if (from & AVSEEK_SIZE)
            return stream.size();
        from &= ~AVSEEK_FORCE;
        const qint64 base = from == SEEK_CUR ? stream.pos() : from == SEEK_END ? stream.size() : 0;
        return offset >= -base && stream.seek(base + offset) ? base + offset : AVERROR(EIO);
    };
    device.seek(0);
    auto* const buffer = static_cast<uint8_t*>(av_malloc(BufferSize));
    return TOwned<AVIOContext>(avio_alloc_context(buffer, BufferSize, forWriting, &device, read, write, seek));
}

// A file that is read from a stream, from its start.
struct TInput
{
    TOwned<AVIOContext> IO;
    TOwned<AVFormatContext> Format;

    // Only `containers` are recognised, and nothing else is ever opened: play lists could name any file or address.
    bool Open(QIODevice& stream, const char* containers)
    {
        Format.reset();
        IO = MakeIO(stream, false);
        AVFormatContext* format = avformat_alloc_context();
        format->pb = IO.get();
        format->flags |= AVFMT_FLAG_CUSTOM_IO | AVFMT_FLAG_GENPTS;
        format->format_whitelist = av_strdup(containers);
        format->protocol_whitelist = av_strdup("none");
        if (avformat_open_input(&format, nullptr, nullptr, nullptr) < 0)
            return false;
        Format.reset(format);
        return true;
    }

    // False at the end. Those of all streams are seen on the way.
    using TSee = std::function<void(AVPacket&)>;
    bool ReadPacket(int streamIndex, AVPacket& packet, const TSee& see = {}) const
    {
        do {
            av_packet_unref(&packet);
            if (av_read_frame(Format.get(), &packet) >= 0 && see)
                see(packet);
        } while (packet.buf && packet.stream_index != streamIndex);
        return packet.buf != nullptr;
    }
};

// Null without memory.
inline TOwned<AVFrame> MakeFrame(int width, int height, AVPixelFormat format)
{
    TOwned<AVFrame> frame(av_frame_alloc());
    frame->width = width;
    frame->height = height;
    frame->format = format;
    return av_frame_get_buffer(frame.get(), 0) < 0 ? nullptr : std::move(frame);
}

// From one pixel format to another, with the frames' matrices and ranges.
class TFrameConverter
{
public:
    // In ten times the time of the quick one, which is for pictures that are seen for a moment.
    static constexpr int Exact = SWS_BICUBIC | SWS_ACCURATE_RND | SWS_FULL_CHR_H_INT | SWS_FULL_CHR_H_INP;
    static constexpr int Quick = SWS_BILINEAR;

    bool Convert(const AVFrame& source, AVFrame& target, int flags = Exact)
    {
        fScaler.reset(sws_getCachedContext(fScaler.release(), source.width, source.height, AVPixelFormat(source.format),
            target.width, target.height, AVPixelFormat(target.format), flags, nullptr, nullptr, nullptr));
        if (!fScaler)
            return false;
        int *sourceTable, *targetTable, sourceRange, targetRange, brightness, contrast, saturation;
        if (sws_getColorspaceDetails(fScaler.get(), &sourceTable, &sourceRange, &targetTable, &targetRange, &brightness,
                &contrast, &saturation)
            >= 0)
            sws_setColorspaceDetails(fScaler.get(), sws_getCoefficients(source.colorspace),
                sourceRange || source.color_range == AVCOL_RANGE_JPEG, sws_getCoefficients(target.colorspace),
                targetRange, brightness, contrast, saturation);
        return sws_scale(fScaler.get(), source.data, source.linesize, 0, source.height, target.data, target.linesize)
            > 0;
    }

private:
    TOwned<SwsContext> fScaler;
};
