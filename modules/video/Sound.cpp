// The sound of a film as one unbroken row of samples: silence stands where the film has none.
#include "modules/video/Track.h"
#include "modules/video/Video.h"

extern "C" {
#include <libswresample/swresample.h>
}

namespace {

class TSound : public TIESoundDecoder
{
public:
    explicit TSound(const std::atomic<bool>& stopped)
        : fStopped(stopped)
    { }
    ~TSound() override { swr_free(&fConverter); }

    bool Open(QIODevice& film) { return fTrack.Open(film, AVMEDIA_TYPE_AUDIO) == TTrack::Opened; }

    bool Decode(QByteArray& sound) override
    {
        if (fSilence == 0 && !DecodeFrame())
            return false;
        if (fSilence > 0) {
            constexpr int64_t Piece = Rate / 10;
            const int64_t count = std::min(fSilence, Piece);
            sound.append(count * FrameBytes, '\0');
            fCount += count;
            fSilence -= count;
        }
        if (fSilence == 0)
            AppendFrame(sound);
        return true;
    }

private:
    static constexpr int FrameBytes = 2 * Channels;

    bool DecodeFrame()
    {
        constexpr double Gap = 0.04, Overlap = 0.1; // seconds; less is the rounding of the container, and isn't noticed
        const auto duration = [](const AVFrame& frame) {
            return frame.sample_rate > 0 ? double(frame.nb_samples) / frame.sample_rate : 0;
        };
        const auto next = [&] { return fTrack.PlayNext([this] { return fStopped.load(); }, duration); };
        std::optional<double> time = next();
        const double heard = double(fCount) / Rate;
        const bool mayJoinParts = fTrack.Input.Format->iformat->flags & AVFMT_TS_DISCONT;
        if (mayJoinParts && time && *time < heard - Overlap)
            while (time && *time < heard)
                time = next();
        if (!time)
            return false;
        if (const double gap = *time - heard; gap > Gap)
            fSilence = int64_t(gap * Rate);
        AVChannelLayout& layout = fTrack.Frame->ch_layout;
        if (layout.order == AV_CHANNEL_ORDER_UNSPEC) // the converter would begin anew with each frame
            av_channel_layout_default(&layout, layout.nb_channels);
        return true;
    }

    void AppendFrame(QByteArray& sound)
    {
        const TOwned<AVFrame> converted(av_frame_alloc());
        converted->sample_rate = Rate;
        converted->format = AV_SAMPLE_FMT_S16;
        av_channel_layout_default(&converted->ch_layout, Channels);
        if (swr_convert_frame(fConverter, converted.get(), fTrack.Frame.get()) < 0) { // its kind has changed on the way
            swr_close(fConverter);
            if (swr_convert_frame(fConverter, converted.get(), fTrack.Frame.get()) < 0)
                return;
        }
        sound.append(reinterpret_cast<const char*>(converted->data[0]), qsizetype(converted->nb_samples) * FrameBytes);
        fCount += converted->nb_samples;
    }

    const std::atomic<bool>& fStopped;
    TTrack fTrack;
    SwrContext* fConverter = swr_alloc();
    int64_t fCount = 0; // of the samples in each channel so far
    int64_t fSilence = 0; // still to come before the frame that was decoded last
};

} // namespace

std::unique_ptr<TIESoundDecoder> MakeSoundDecoder(QIODevice& film, const std::atomic<bool>& stopped)
{
    auto sound = std::make_unique<TSound>(stopped);
    return sound->Open(film) ? std::move(sound) : nullptr;
}
