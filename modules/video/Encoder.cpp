// Writes AVI files, with the sound of a WAV file between the frames.
#include "modules/video/Ffmpeg.h"
#include "modules/video/Video.h"

#include <QtEndian>

extern "C" {
#include <libavutil/opt.h>
}

namespace {

constexpr int Quantizer = 3; // of the codecs that take one: 1 is the finest, 31 the coarsest

// The first that is installed is taken; FFmpeg's own choice for a code could be an encoder that needs special hardware.
const AVCodec* EncoderOf(AVCodecID id)
{
    void* position = nullptr;
    while (const AVCodec* codec = av_codec_iterate(&position))
        if (codec->id == id && av_codec_is_encoder(codec)
            && !(codec->capabilities & (AV_CODEC_CAP_HARDWARE | AV_CODEC_CAP_EXPERIMENTAL)))
            return codec;
    return nullptr;
}

AVCodecID CodecOf(const QByteArray& code)
{
    if (code.toUpper() == TIEVideoModule::Uncompressed)
        return AV_CODEC_ID_RAWVIDEO;
    const AVCodecTag* const tags[] = { avformat_get_riff_video_tags(), nullptr };
    return av_codec_get_id(tags, qFromLittleEndian<uint32_t>(code.constData()));
}

AVPixelFormat PixelFormatOf(const QImage& image)
{
    return image.depth() == 8 ? AV_PIX_FMT_PAL8 : image.depth() == 32 ? AV_PIX_FMT_BGRA : AV_PIX_FMT_BGR24;
}

// For lossy codecs what every player knows, where the size allows it.
AVPixelFormat PixelFormatFor(const AVCodec& codec, QSize size)
{
    const AVPixelFormat* const formats = PixelFormatsOf(codec);
    if (!formats)
        return AV_PIX_FMT_BGR24;
    const bool isLossy = avcodec_descriptor_get(codec.id)->props & AV_CODEC_PROP_LOSSY;
    const AVPixelFormat first = formats[0];
    if (isLossy && size.width() % 2 == 0 && size.height() % 2 == 0
        && (first == AV_PIX_FMT_YUV420P || first == AV_PIX_FMT_YUVJ420P))
        return first;
    const AVPixelFormat best = avcodec_find_best_pix_fmt_of_list(formats, AV_PIX_FMT_BGR24, 0, nullptr);
    return codec.id == AV_CODEC_ID_MJPEG ? AV_PIX_FMT_YUVJ444P : best;
}

TOwned<AVFrame> FrameOf(const QImage& image)
{
    TOwned<AVFrame> frame = MakeFrame(image.width(), image.height(), PixelFormatOf(image));
    for (int y = 0; frame && y < image.height(); ++y)
        std::copy_n(image.constScanLine(y), image.width() * (image.depth() / 8),
            frame->data[0] + ptrdiff_t(y) * frame->linesize[0]);
    if (frame && image.depth() == 8) {
        QList<QRgb> palette = image.colorTable();
        palette.resize(256, qRgb(0, 0, 0));
        std::memcpy(frame->data[1], palette.constData(), AVPALETTE_SIZE);
    }
    return frame;
}

class TEncoder : public TIEAVIEncoder
{
public:
    explicit TEncoder(QIODevice& stream)
        : fIO(MakeIO(stream, true))
    {
        AVFormatContext* format = nullptr;
        avformat_alloc_output_context2(&format, nullptr, "avi", nullptr);
        fFormat.reset(format);
        fFormat->pb = fIO.get();
        fFormat->flags |= AVFMT_FLAG_CUSTOM_IO;
        fVideo = avformat_new_stream(format, nullptr);
    }

    TIECreateAVIFileResult Create(const QByteArray& codec, QSize size, double rate) override
    {
        fCode = codec.leftJustified(4, ' ', true);
        fEncoder = EncoderOf(CodecOf(fCode));
        if (!fEncoder)
            return ieaviNOCOMPRESSOR;
        fSize = size;
        fFrameTime = av_inv_q(av_d2q(rate, 1'000'000'000));
        const int result = OpenCodec(PixelFormatFor(*fEncoder, size));
        return result >= 0 ? ieaviOK : result == AVERROR(ENOMEM) ? ieaviMEMORY : ieaviUNSUPPORTED;
    }

    TSound AddSound(QIODevice& wav) override
    {
        if (!fWav.Open(wav, "wav"))
            return NoWavFile;
        if (fWav.Format->nb_streams < 1)
            return NoAudioStream;
        fSound = avformat_new_stream(fFormat.get(), nullptr);
        avcodec_parameters_copy(fSound->codecpar, fWav.Format->streams[0]->codecpar);
        fSound->time_base = fWav.Format->streams[0]->time_base;
        return SoundAdded;
    }

    int AddFrame(const QImage& image) override
    {
        if (const int result = fCount == 0 ? WriteHeader(image) : 0; result < 0)
            return result;
        const TOwned<AVFrame> frame = Converted(image);
        if (!frame)
            return AVERROR(ENOMEM);
        frame->pts = fCount++;
        frame->quality = fCodec->global_quality;
        const int result = Encode(frame.get());
        return result < 0 ? result : WriteSound(fCount);
    }

    int Finish() override
    {
        int result = fCount > 0 ? Encode(nullptr) : AVERROR(EINVAL);
        if (result >= 0)
            result = WriteSound(INT32_MAX);
        if (result >= 0)
            result = av_write_trailer(fFormat.get());
        return std::min(result, 0);
    }

private:
    bool IsUncompressed() const { return fEncoder->id == AV_CODEC_ID_RAWVIDEO; }

    int OpenCodec(AVPixelFormat format)
    {
        fCodec.reset(avcodec_alloc_context3(fEncoder));
        fCodec->width = fSize.width();
        fCodec->height = fSize.height();
        fCodec->pix_fmt = format;
        av_reduce(&fCodec->time_base.num, &fCodec->time_base.den, fFrameTime.num, fFrameTime.den, UINT16_MAX);
        fCodec->framerate = av_inv_q(fCodec->time_base);
        fCodec->max_b_frames = 0; // the container has no place for their order
        if (!fEncoder->wrapper_name) {
            fCodec->flags |= AV_CODEC_FLAG_QSCALE;
            fCodec->global_quality = Quantizer * FF_QP2LAMBDA;
        } else {
            fCodec->bit_rate = 0; // the library's own idea of good quality
        }
        return avcodec_open2(fCodec.get(), fEncoder, nullptr);
    }

    int WriteHeader(const QImage& first)
    {
        if (const int result = IsUncompressed() ? OpenCodec(PixelFormatOf(first)) : 0; result < 0)
            return result;
        avcodec_parameters_from_context(fVideo->codecpar, fCodec.get());
        fVideo->codecpar->codec_tag = IsUncompressed() ? 0 : qFromLittleEndian<uint32_t>(fCode.constData());
        fVideo->time_base = fFrameTime;
        fVideo->avg_frame_rate = av_inv_q(fFrameTime);
        av_opt_set_int(fFormat->priv_data, "flipped_raw_rgb", IsUncompressed(), 0);
        return avformat_write_header(fFormat.get(), nullptr);
    }

    // Uncompressed rows are stored from the bottom up.
    TOwned<AVFrame> Converted(const QImage& image)
    {
        QImage ready = IsUncompressed() ? image.mirrored() : image;
        if (fCodec->pix_fmt == AV_PIX_FMT_PAL8)
            ready.convertTo(QImage::Format_Indexed8);
        TOwned<AVFrame> source = FrameOf(ready);
        if (!source || source->format == fCodec->pix_fmt)
            return source;
        TOwned<AVFrame> target = MakeFrame(fCodec->width, fCodec->height, fCodec->pix_fmt);
        return target && fConverter.Convert(*source, *target) ? std::move(target) : nullptr;
    }

    int Encode(const AVFrame* frame)
    {
        int result = avcodec_send_frame(fCodec.get(), frame);
        while (result >= 0 && (result = avcodec_receive_packet(fCodec.get(), fPacket.get())) >= 0) {
            fPacket->stream_index = fVideo->index;
            result = av_write_frame(fFormat.get(), fPacket.get());
        }
        return result == AVERROR(EAGAIN) || result == AVERROR_EOF ? 0 : result;
    }

    int WriteSound(int64_t untilFrame)
    {
        while (fSound && av_compare_ts(fSoundEnd, fWav.Format->streams[0]->time_base, untilFrame, fFrameTime) < 0
            && fWav.ReadPacket(0, *fPacket)) {
            fSoundEnd += fPacket->duration;
            av_packet_rescale_ts(fPacket.get(), fWav.Format->streams[0]->time_base, fSound->time_base);
            fPacket->stream_index = fSound->index;
            if (const int result = av_write_frame(fFormat.get(), fPacket.get()); result < 0)
                return result;
        }
        return 0;
    }

    const TOwned<AVIOContext> fIO;
    TOwned<AVFormatContext> fFormat;
    TOwned<AVCodecContext> fCodec;
    const TOwned<AVPacket> fPacket { av_packet_alloc() };
    TFrameConverter fConverter;
    TInput fWav;
    const AVCodec* fEncoder = nullptr;
    AVStream* fVideo = nullptr;
    AVStream* fSound = nullptr;
    QByteArray fCode;
    QSize fSize;
    AVRational fFrameTime = {};
    int64_t fCount = 0;
    int64_t fSoundEnd = 0; // in the WAV file's time
};

} // namespace

std::unique_ptr<TIEAVIEncoder> MakeAVIEncoder(QIODevice& stream)
{
    return std::make_unique<TEncoder>(stream);
}

// Those that take pictures of any size.
QList<TIEAVICodec> ListAVICodecs()
{
    QList<TIEAVICodec> codecs = { { TIEVideoModule::Uncompressed, QStringLiteral("Uncompressed") } };
    for (const char* code : { "MJPG", "H264", "FMP4", "MP43", "VP80", "FFV1", "HFYU", "ULRG", "MPNG" })
        if (const AVCodec* encoder = EncoderOf(CodecOf(code)))
            codecs.push_back({ code, QString::fromUtf8(avcodec_descriptor_get(encoder->id)->long_name) });
    return codecs;
}
