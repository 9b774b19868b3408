// The sound of films, heard through Qt.
#include "controls/video/PlayerModule.h"
#include "imaging/io/sources/VideoModule.h"
#include "platform/Module.h"

#include <QAudioDevice>
#include <QAudioSink>
#include <QEventLoop>
#include <QMediaDevices>

#include <thread>

namespace {

constexpr qint64 BufferTime = 400'000; // microseconds

// What the device takes of what is decoded, and how far it has come.
class TOutput
{
public:
    TOutput(const QAudioDevice& device, const QAudioFormat& format)
        : fSink(device, format)
    {
        fSink.setBufferSize(format.bytesForDuration(BufferTime));
        fStream = fSink.start();
    }

    bool IsBroken() const
    {
        return !fStream || fSink.error() == QAudio::OpenError || fSink.error() == QAudio::FatalError;
    }
    void Pause(bool pauses) { pauses ? fSink.suspend() : fSink.resume(); }
    double HeardSeconds() const { return double(fSink.processedUSecs()) / 1e6; }

    void Take(QByteArray& sound)
    {
        const qint64 room = std::min<qint64>(fSink.bytesFree(), sound.size());
        if (room > 0)
            sound.remove(0, std::max<qint64>(fStream->write(sound.constData(), room), 0));
    }

private:
    QAudioSink fSink;
    QIODevice* fStream;
};

class TPlayerModule : public TIEPlayerModule
{
public:
    void PlaySound(TIESoundDecoder& sound, TFilmClock& clock, const std::atomic<bool>& stopped) override
    {
        constexpr auto Step = std::chrono::milliseconds(10);
        constexpr int Patience = 150, AtEnd = 5; // steps until a device that stands still is given up
        QEventLoop events; // Qt's sound has timers
        const QAudioDevice device = QMediaDevices::defaultAudioOutput();
        if (device.isNull())
            return;
        while (!clock.Runs() && !stopped)
            std::this_thread::sleep_for(Step);
        QAudioFormat format;
        format.setSampleRate(TIESoundDecoder::Rate);
        format.setChannelCount(TIESoundDecoder::Channels);
        format.setSampleFormat(QAudioFormat::Int16);
        TOutput output(device, format);
        bool runs = true, hasMore = true;
        double heard = 0;
        QByteArray decoded;
        for (int idle = 0; !stopped && !output.IsBroken(); std::this_thread::sleep_for(Step)) {
            events.processEvents();
            if (std::exchange(runs, clock.Runs()) != runs)
                output.Pause(!runs);
            if (!runs)
                continue;
            while (hasMore && decoded.size() < format.bytesForDuration(500'000)) {
                hasMore = sound.Decode(decoded);
                if (!hasMore) // a device may begin only when its buffer is full
                    decoded.append(format.bytesForDuration(BufferTime), '\0');
            }
            output.Take(decoded);
            const double now = output.HeardSeconds();
            idle = now > heard ? 0 : idle + 1;
            if (idle > (decoded.isEmpty() && heard > 0 ? AtEnd : Patience))
                break;
            clock.Set(heard = std::max(heard, now));
        }
    }
};

} // namespace

SUITE_MODULE(TIEPlayerModule, TPlayerModule)
