#include "imaging/processing/engine/FilterPresets.h"

#include <deque>

namespace {

struct TPreset
{
    TGraphFilter Filter;
    QString Name;
};

// A deque, so that a preset handed out stays where it is when others are added.
std::deque<TPreset>& Presets()
{
    static std::deque<TPreset> presets = {
        { { { { { 0, 0, 0 }, { 0, 1, 0 }, { 0, 0, 0 } } }, 0 }, "None" },
        { { { { { 1, 1, 1 }, { 1, 1, 1 }, { 1, 1, 1 } } }, 9 }, "Blur" },
        { { { { { 1, 1, 1 }, { 1, -8, 1 }, { 1, 1, 1 } } }, 1 }, "Edges" },
        { { { { { -1, 0, 1 }, { -1, 1, 1 }, { -1, 0, 1 } } }, 1 }, "Emboss" },
        { { { { { 0, -1, 0 }, { -1, 5, -1 }, { 0, -1, 0 } } }, 1 }, "High Pass 1" },
        { { { { { -1, -1, -1 }, { -1, 9, -1 }, { -1, -1, -1 } } }, 1 }, "High Pass 2" },
        { { { { { 1, -2, 1 }, { -2, 5, -2 }, { 1, -2, 1 } } }, 1 }, "High Pass 3" },
        { { { { { 1, 1, 1 }, { 1, 1, 1 }, { 1, 1, 1 } } }, 10 }, "Low Pass 1" },
        { { { { { 1, 2, 1 }, { 2, 4, 2 }, { 1, 2, 1 } } }, 16 }, "Low Pass 2" },
    };
    return presets;
}

} // namespace

int IEAddFilterPreset(const TGraphFilter& filter, const QString& name)
{
    Presets().push_back({ filter, name });
    return IEFilterPresetsCount() - 1;
}

const TGraphFilter& IEGetFilterPreset(int index)
{
    return Presets().at(size_t(index)).Filter;
}

const QString& IEGetFilterPresetName(int index)
{
    return Presets().at(size_t(index)).Name;
}

int IEFilterPresetsCount()
{
    return int(Presets().size());
}

QString IEUserFilterToText(const TGraphFilter& filter)
{
    QString text;
    for (const auto& row : filter.Values)
        for (const int32_t value : row)
            text += QString::number(value) + '/' + QString::number(filter.Divisor);
    return text;
}
