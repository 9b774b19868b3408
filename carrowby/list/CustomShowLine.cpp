#include "carrowby/list/CustomShowLine.h"

#include "platform/ColorText.h"

namespace {

bool ReadNumber(const QString& text, int& number, int lowest, int highest)
{
    const bool hexadecimal = text.startsWith(u'$');
    bool valid = false;
    number = std::clamp(text.mid(hexadecimal ? 1 : 0).toInt(&valid, hexadecimal ? 16 : 10), lowest, highest);
    return valid;
}

bool ReadUnit(const QString& text, QString& unit)
{
    for (const QString& known : PauseUnits)
        if (known.compare(text, Qt::CaseInsensitive) == 0) {
            unit = known;
            return true;
        }
    return false;
}

bool ReadColor(const QString& text, int32_t& color)
{
    const std::optional<int32_t> read = IETextToColor(text);
    color = read.value_or(0);
    return read.has_value();
}

} // namespace

qint64 TShowSettings::PauseInterval() const
{
    const QString unit = Unit.toLower();
    return qint64(Pause) * (unit == "hours" ? 3'600'000 : unit == "minutes" ? 60'000 : 1000);
}

QString CustomShowLine(const QString& path, const TShowSettings& settings)
{
    const QStringList fields = { path, QString::number(settings.Style), QString::number(settings.Step),
        QString::number(settings.Delay), QString::number(settings.Pause), settings.Unit,
        IEColorToText(settings.BackgroundColor), QString::number(settings.FrameWidth),
        IEColorToText(settings.FrameColor) };
    return fields.join(u'|') + u'|';
}

std::optional<TShowSettings> CustomShowSettings(const QString& line)
{
    constexpr int FieldCount = 9;
    if (line.count(u'|') < FieldCount)
        return std::nullopt;
    const QStringList fields = line.split(u'|');
    TShowSettings s;
    const bool sound = ReadNumber(fields[1], s.Style, 0, 176) && ReadNumber(fields[2], s.Step, 1, 200)
        && ReadNumber(fields[3], s.Delay, 1, 200) && ReadNumber(fields[4], s.Pause, 1, 600)
        && ReadUnit(fields[5], s.Unit) && ReadColor(fields[6], s.BackgroundColor)
        && ReadNumber(fields[7], s.FrameWidth, 0, 10) && ReadColor(fields[8], s.FrameColor);
    return sound ? std::optional(s) : std::nullopt;
}
