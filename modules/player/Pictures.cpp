#include "modules/player/Pictures.h"

#include "modules/video/Ffmpeg.h"

#include <QTransform>
#include <QVideoFrame>

#include <cmath>

extern "C" {
#include <libavutil/display.h>
}

namespace {

int QuartersOf(const AVStream& video)
{
    size_t size = 0;
    const uint8_t* const matrix = av_stream_get_side_data(&video, AV_PKT_DATA_DISPLAYMATRIX, &size);
    if (!matrix || size < 9 * sizeof(int32_t))
        return 0;
    const double degrees = av_display_rotation_get(reinterpret_cast<const int32_t*>(matrix));
    return std::isfinite(degrees) ? int(std::lround(-degrees / 90)) : 0;
}

} // namespace

TPictures::TPictures(const QString& path)
    : fFile(path)
{
    TInput input;
    fIsPlayable = fFile.open(QIODevice::ReadOnly) && input.Open(fFile, VideoContainers)
        && avformat_find_stream_info(input.Format.get(), nullptr) >= 0;
    if (!fIsPlayable)
        return;
    const int index = av_find_best_stream(input.Format.get(), AVMEDIA_TYPE_VIDEO, -1, -1, nullptr, 0);
    if (index < 0)
        return;
    fQuarters = QuartersOf(*input.Format->streams[index]);
    const auto isUsual = [](const AVStream* stream) {
        const AVCodecParameters& codec = *stream->codecpar;
        return codec.codec_type != AVMEDIA_TYPE_VIDEO || codec.format == AV_PIX_FMT_YUV420P;
    };
    if (std::all_of(input.Format->streams, input.Format->streams + input.Format->nb_streams, isUsual))
        return;
    fDecoder = MakeVideoDecoder(fFile);
    fIsPlayable = fDecoder->Open() == TIEVideoDecoder::Opened && fDecoder->Facts().FrameCount > 0;
}

void TPictures::Note(const QVideoFrame& frame)
{
    if (!fFirstTime)
        fFirstTime = frame.startTime();
}

QImage TPictures::Of(const QVideoFrame& frame)
{
    const double seconds = double(frame.startTime() - fFirstTime.value_or(0)) / 1e6;
    QImage image = fDecoder ? fDecoder->Frame(fDecoder->IndexAt(seconds)) : frame.toImage();
    image.convertTo(QImage::Format_RGB32);
    const bool turnedByQt = !fDecoder && frame.rotationAngle() != QVideoFrame::Rotation0;
    return turnedByQt ? image : image.transformed(QTransform().rotate(90 * fQuarters));
}
