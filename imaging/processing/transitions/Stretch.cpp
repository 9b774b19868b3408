#include "imaging/processing/transitions/Stretch.h"

#include "imaging/bitmap/Vectorise.h"

#include <algorithm>
#include <vector>

namespace {

// The source of each place of the display from `First` on.
struct TSourceMap
{
    int First = 0;
    std::vector<int> Sources;

    int Count() const { return int(Sources.size()); }
};

TSourceMap MapOf(const TStretchSpan& span, int sourceSize, int displaySize)
{
    TSourceMap map;
    if (span.SourceLength <= 0)
        return map;
    const int end = std::min(span.Dest + span.DestLength, displaySize);
    for (int place = std::max(span.Dest, 0); place < end; ++place) {
        const int offset = int((2 * int64_t(place - span.Dest) + 1) * span.SourceLength / (2 * span.DestLength));
        const int source = span.Source + (span.Mirrored ? span.SourceLength - 1 - offset : offset);
        if (source < 0 || source >= sourceSize)
            continue;
        if (map.Sources.empty())
            map.First = place;
        map.Sources.push_back(source);
    }
    return map;
}

IE_VECTORISED void Gather(const QRgb* __restrict from, const int* sources, int count, QRgb* __restrict to)
{
    for (int i = 0; i < count; ++i)
        to[i] = from[sources[i]];
}

} // namespace

void StretchToDisplay(
    const TEffectFrame& frame, const QImage& source, const TStretchSpan& columns, const TStretchSpan& rows)
{
    const TSourceMap xs = MapOf(columns, source.width(), frame.W), ys = MapOf(rows, source.height(), frame.H);
    const bool plain = columns.SourceLength == columns.DestLength && !columns.Mirrored;
    ForEffectRows({ 0, 0, xs.Count(), ys.Count() }, [&](int first, int end) {
        for (int i = first; i < end; ++i) {
            const QRgb* from = PixelRow(source, ys.Sources[i]);
            QRgb* to = frame.DisplayRow(ys.First + i) + xs.First;
            if (plain)
                std::copy_n(from + xs.Sources.front(), xs.Count(), to);
            else if (i > first && ys.Sources[i] == ys.Sources[i - 1])
                std::copy_n(frame.DisplayRow(ys.First + i - 1) + xs.First, xs.Count(), to);
            else
                Gather(from, xs.Sources.data(), xs.Count(), to);
        }
    });
}
