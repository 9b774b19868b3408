#include "imaging/processing/enhance/RecursiveFilter.h"

#include "imaging/processing/pixels/Stages.h"

#include <vector>

namespace {

constexpr int LaneCount = int(TIELanes().size());

// Lines lie `lineStep` values apart, and their values `valueStep`.
struct TLines
{
    float* First;
    int Count, Length;
    ptrdiff_t LineStep, ValueStep;
};

void FilterLines(const TLines lines, int spareLengths, const std::function<void(TIELanes*, int)>& filter,
    const TIEProgressEvent& onProgress)
{
    const size_t spare = size_t(spareLengths) * size_t(lines.Length) + 3;
    const TIEArea bundles = { 0, 0, lines.Length * LaneCount, (lines.Count + LaneCount - 1) / LaneCount };
    IEForStripes(bundles, onProgress, [&](int first, int end, const TIERowDone& bundleDone) {
        std::vector<TIELanes> room(size_t(lines.Length) + 2 * spare);
        TIELanes* line = &room[spare];
        for (int bundle = first; bundle < end; ++bundle) {
            float* values = lines.First + bundle * LaneCount * lines.LineStep;
            const int lanes = std::min(LaneCount, lines.Count - bundle * LaneCount);
            for (int i = 0; i < lines.Length; ++i)
                for (int lane = 0; lane < lanes; ++lane)
                    line[i][size_t(lane)] = values[lane * lines.LineStep + i * lines.ValueStep];
            filter(line, lines.Length);
            for (int i = 0; i < lines.Length; ++i)
                for (int lane = 0; lane < lanes; ++lane)
                    values[lane * lines.LineStep + i * lines.ValueStep] = float(line[i][size_t(lane)]);
            bundleDone(bundle);
        }
    });
}

} // namespace

void TIERecursion::Run(TIELanes* start, int count, int step) const
{
    IERunVectorised([start, count, step, *this] {
        TIELanes* value = start;
        for (int i = 0; i < count; ++i, value += step) {
            const TIELanes &first = value[-step], &second = value[-2 * step], &third = value[-3 * step];
            TIELanes next;
            for (size_t lane = 0; lane < next.size(); ++lane)
                next[lane] = Gain * (*value)[lane] + a3 * third[lane] + a2 * second[lane] + a1 * first[lane];
            *value = next;
        }
    });
}

void IEFilterRowsAndColumns(TIEPlane<float>& plane, int spareLengths,
    const std::function<void(TIELanes* line, int length)>& filter, const TIEProgressEvent& onProgress)
{
    const int width = plane.Width(), height = plane.Height();
    TIEStages stages(onProgress);
    FilterLines({ plane[0], height, width, width, 1 }, spareLengths, filter, stages.Between(0, 50));
    FilterLines({ plane[0], width, height, 1, width }, spareLengths, filter, stages.Between(50, 100));
}
