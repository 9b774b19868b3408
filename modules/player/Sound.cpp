#include "modules/player/Sound.h"

extern "C" {
#include <libswresample/swresample.h>
}

TSound::~TSound()
{
    swr_free(&fConverter);
}

bool TSound::Open(QIODevice& file)
{
    fConverter = swr_alloc();
    return fTrack.Open(file, AVMEDIA_TYPE_AUDIO) == TTrack::Opened;
}

bool TSound::Decode(QByteArray& sound)
{
    constexpr double Gap = 0.1; // seconds; less is the rounding of the container
    constexpr int64_t Piece = Rate / 10;
    const AVFrame& frame = *fTrack.Frame;
    if (fSilence == 0) {
        if (!fTrack.DecodeNext([this] { return fStopped.load(); }))
            return false;
        const double time = fTrack.TakeTime(frame.sample_rate > 0 ? double(frame.nb_samples) / frame.sample_rate : 0);
        if (const double gap = time - double(fCount) / Rate; gap > Gap)
            fSilence = int64_t(gap * Rate);
    }
    if (fSilence > 0) {
        const int64_t count = std::min(fSilence, Piece);
        sound.append(count * FrameBytes, '\0');
        fCount += count;
        fSilence -= count;
        if (fSilence > 0)
            return true;
    }
    const TOwned<AVFrame> converted(av_frame_alloc());
    converted->sample_rate = Rate;
    converted->format = AV_SAMPLE_FMT_S16;
    av_channel_layout_default(&converted->ch_layout, Channels);
    if (swr_convert_frame(fConverter, converted.get(), &frame) < 0) { // its kind has changed on the way
        swr_close(fConverter);
        if (swr_convert_frame(fConverter, converted.get(), &frame) < 0)
            return true;
    }
    sound.append(reinterpret_cast<const char*>(converted->data[0]), qsizetype(converted->nb_samples) * FrameBytes);
    fCount += converted->nb_samples;
    return true;
}
