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
        // A wait in the formats of broadcasts and discs is where a part was cut out. Elsewhere it is meant, as a still
        // picture is, unless it outlasts the film.
        fLongest = film.iformat->flags & AVFMT_TS_DISCONT ? 0 : film.duration > 0 ? seconds(film.duration) : Day;
    }

    void Mend(AVPacket& packet, const AVStream& stream)
    {
        const AVMediaType kind = stream.codecpar->codec_type;
        const int64_t stamp = packet.dts != AV_NOPTS_VALUE ? packet.dts : packet.pts;
        if (stamp == AV_NOPTS_VALUE || (kind != AVMEDIA_TYPE_VIDEO && kind != AVMEDIA_TYPE_AUDIO))
            return;
        const double unit = av_q2d(stream.time_base), time = double(stamp) * unit;
        const double shift = ShiftOf(StreamOf(stream.index), time, double(packet.duration) * unit);
        if (fLongest == 0 && double(packet.pts) - double(stamp) > Disorder / unit) // the next part's own
            packet.pts = stamp;
        for (int64_t* const each : { &packet.pts, &packet.dts })
            if (*each != AV_NOPTS_VALUE)
                *each = std::llround(std::clamp(double(*each) + shift / unit, -Farthest, Farthest));
    }

private:
    static constexpr double Disorder = 0.5, Day = 86400; // seconds
    static constexpr double Farthest = 4e18; // in any unit

    struct TStream
    {
        size_t Part; // in which it is; each begins where all that came before has ended
        double End; // of its last packet, as the film runs
    };

    TStream& StreamOf(int index)
    {
        while (fStreams.size() <= size_t(index))
            fStreams.push_back({ fShifts.size() - 1, -Day });
        return fStreams[size_t(index)];
    }

    // A stream reaches the next part a little after or before the others, and follows them there.
    double ShiftOf(TStream& stream, double time, double duration)
    {
        const auto jump = [&](size_t part) { return time + fShifts[part] - stream.End; };
        const size_t last = fShifts.size() - 1;
        if (std::abs(jump(last)) < std::abs(jump(stream.Part)))
            stream.Part = last;
        const bool isLeft =
            jump(stream.Part) < -Disorder || time + fShifts[stream.Part] > std::max(fEnd, fLongest) + Disorder;
        if (isLeft && stream.Part == last)
            fShifts.push_back(fEnd - time);
        if (isLeft)
            stream.Part = fShifts.size() - 1;
        stream.End = time + fShifts[stream.Part] + duration;
        fEnd = std::max(fEnd, stream.End);
        return fShifts[stream.Part];
    }

    std::vector<TStream> fStreams;
    std::vector<double> fShifts; // of each part: what its times lack, in seconds
    double fEnd = 0; // of all packets so far, as the film runs
    double fLongest = 0;
};
