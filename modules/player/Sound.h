// The sound of a film as one unbroken row of samples: silence stands where the film has none.
#pragma once

#include "modules/video/Track.h"

#include <atomic>

struct SwrContext;

class TSound
{
public:
    static constexpr int Rate = 48000, Channels = 2; // as 16-bit integers

    explicit TSound(const std::atomic<bool>& stopped)
        : fStopped(stopped)
    { }
    ~TSound();

    bool Open(QIODevice& file); // false: it has none that can be decoded
    bool Decode(QByteArray& sound); // appends the next piece; false at the end

private:
    static constexpr int FrameBytes = 2 * Channels;

    const std::atomic<bool>& fStopped;
    TTrack fTrack;
    SwrContext* fConverter = nullptr;
    int64_t fCount = 0; // of the samples in each channel so far
    int64_t fSilence = 0; // still to come before the frame that was decoded last
};
