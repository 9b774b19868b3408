// The pictures and the sound of videos, through FFmpeg's libraries.
#include "modules/video/Video.h"

#include "modules/video/Ffmpeg.h"
#include "platform/Module.h"

namespace {

class TVideo : public TIEVideoModule
{
public:
    TVideo() { av_log_set_level(AV_LOG_QUIET); }

    std::unique_ptr<TIEVideoDecoder> MakeDecoder(QIODevice& stream) override { return MakeVideoDecoder(stream); }
    std::unique_ptr<TIESoundDecoder> MakeSoundDecoder(QIODevice& film, const std::atomic<bool>& stopped) override
    {
        return ::MakeSoundDecoder(film, stopped);
    }
    std::unique_ptr<TIEAVIEncoder> MakeEncoder(QIODevice& stream) override { return MakeAVIEncoder(stream); }
    QList<TIEAVICodec> AVICodecs() override { return ListAVICodecs(); }
};

} // namespace

SUITE_MODULE(TIEVideoModule, TVideo)
