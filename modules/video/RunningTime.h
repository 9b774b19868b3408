// Lets the times of a film run on where films were joined in it, or a part of it was cut out. It sees all packets of
// the file in turn, and so is the same for the picture and the sound, which are read apart.
#pragma once

#include "modules/video/Ffmpeg.h"

#include <vector>

class TRunningTime
{
public:
    void Begin(const AVFormatContext& film)
    {
        const auto seconds = [](int64_t time) { return double(time) / AV_TIME_BASE; };
        fStreams.clear();
        fShifts = { film.start_time == AV_NOPTS_VALUE ? 0 : -seconds(film.start_time) };
        fEnd = 0;
        // A wait in the formats of broadcasts and discs is where a part was cut out. Elsewhere it may be meant, as a
        // still picture is, unless it outlasts the film.
        fLongest = film.iformat->flags & AVFMT_TS_DISCONT ? 0 : film.duration > 0 ? seconds(film.duration) : Day;
    }

    void Mend(AVPacket& packet, const AVStream& of)
    {
        const AVMediaType kind = of.codecpar->codec_type;
        if (kind != AVMEDIA_TYPE_VIDEO && kind != AVMEDIA_TYPE_AUDIO)
            return;
        TStream& stream = StreamOf(of.index);
        const double unit = av_q2d(of.time_base);
        if (packet.dts != AV_NOPTS_VALUE) { // the order of showing says nothing of jumps
            const double latest = LatestTime(), time = double(packet.dts) * unit, shown = double(packet.pts) * unit;
            const double duration = double(packet.duration) * unit;
            Follow(stream, time, duration);
            if (shown + fShifts[stream.Part] > latest && shown - time > MostReordered * duration) // the next part's own
                packet.pts = packet.dts;
        }
        for (int64_t* const each : { &packet.pts, &packet.dts })
            if (*each != AV_NOPTS_VALUE)
                *each = std::llround(std::clamp(double(*each) + fShifts[stream.Part] / unit, -Farthest, Farthest));
    }

private:
    static constexpr double Disorder = 0.5, MostApart = 3, LongestPause = 5, Day = 86400; // seconds
    static constexpr int MostReordered = 16; // frames
    static constexpr double Farthest = 4e18; // in any unit

    struct TStream
    {
        size_t Part; // in which it is; each begins where all that came before has ended
        double End; // of its last packet, as the film runs
    };

    TStream& StreamOf(int index)
    {
        while (fStreams.size() <= size_t(index))
            fStreams.push_back({ 0, -Day });
        return fStreams[size_t(index)];
    }

    // What comes later follows a part that was cut out.
    double LatestTime() const
    {
        const auto isUnused = [](const TStream& stream) { return stream.End < 0; };
        const auto endsHere = [this](const TStream& stream) { return stream.End > fEnd - Disorder; };
        const auto used = int64_t(fStreams.size()) - std::ranges::count_if(fStreams, isUnused);
        const bool allEnd = used > 1 && std::ranges::count_if(fStreams, endsHere) == used; // picture and sound at once
        const double latest = std::max(fEnd + MostApart, fLongest + Disorder);
        return allEnd ? std::min(fEnd + LongestPause, latest) : latest;
    }

    // A stream reaches the next part a little after or before the others, and follows them there: only so they keep
    // together, though one may have to wait or to hurry then.
    void Follow(TStream& stream, double time, double duration)
    {
        const bool begins = stream.End < 0;
        const auto jump = [&](size_t part) { return time + fShifts[part] - (begins ? fEnd : stream.End); };
        const size_t last = fShifts.size() - 1;
        const bool changes = std::abs(jump(last)) < std::abs(jump(stream.Part));
        if (changes)
            stream.Part = last;
        const double most = begins || changes ? MostApart : Disorder;
        if (jump(stream.Part) < -most || time + fShifts[stream.Part] > LatestTime()) {
            fShifts.push_back(fEnd - time);
            stream.Part = last + 1;
        }
        stream.End = time + fShifts[stream.Part] + duration;
        fEnd = std::max(fEnd, stream.End);
    }

    std::vector<TStream> fStreams;
    std::vector<double> fShifts; // of each part: what its times lack, in seconds
    double fEnd = 0; // of all packets so far, as the film runs
    double fLongest = 0;
};
