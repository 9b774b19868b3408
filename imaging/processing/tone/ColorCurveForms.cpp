// The curves as a line of text, and as a preset file (.acv): big-endian words for the version and the number of
// curves, then for each curve the number of its points and their pairs of Y and X.
#include "imaging/processing/tone/ColorCurve.h"

#include "imaging/bitmap/Exception.h"
#include "platform/ByteReader.h"
#include "platform/SafeFile.h"

#include <QDataStream>
#include <QFile>
#include <QStringList>

namespace {

using TPoints = TIEColorCurves::TPoints;

constexpr uint16_t PresetVersion = 4;
constexpr qint64 LargestPreset = 2 * (2 + IECurveChannelCount * (1 + 2 * TIEColorCurves::MostPoints));
constexpr char BadText[] = "Unsupported curve format", BadFile[] = "Unsupported file format";

TPoints Checked(TPoints points, const char* error)
{
    const auto outOfOrder = [](QPoint a, QPoint b) { return a.x() >= b.x(); };
    const auto outside = [](QPoint p) { return !QRect(0, 0, 256, 256).contains(p); };
    if (points.size() < 2 || points.size() > TIEColorCurves::MostPoints
        || std::any_of(points.begin(), points.end(), outside)
        || std::adjacent_find(points.begin(), points.end(), outOfOrder) != points.end())
        throw EIEException(error);
    return points;
}

TPoints PointsOfText(const QString& line)
{
    const QStringList numbers = line.split(',');
    TPoints points;
    for (qsizetype i = 0; i + 1 < numbers.size(); i += 2)
        points.emplace_back(numbers[i].toInt(), numbers[i + 1].toInt());
    return Checked(std::move(points), BadText);
}

TPoints PointsOfPreset(TByteReader& reader)
{
    TPoints points(reader.BE<uint16_t>());
    for (QPoint& point : points) {
        point.setY(reader.BE<uint16_t>());
        point.setX(reader.BE<uint16_t>());
    }
    if (reader.Failed())
        throw EIEException(BadFile);
    return Checked(std::move(points), BadFile);
}

} // namespace

QString TIEColorCurves::WriteCurveToStr() const
{
    QStringList channels;
    for (const TPoints& points : fPoints) {
        QStringList pairs;
        for (const QPoint point : points)
            pairs << QStringLiteral("%1,%2").arg(point.x()).arg(point.y());
        channels << pairs.join(',');
    }
    return channels.join('|');
}

void TIEColorCurves::ReadCurveFromStr(const QString& text)
{
    const QString lines = QString(text).replace('|', '\n').trimmed();
    const QStringList channels = lines.isEmpty() ? QStringList() : lines.split('\n');
    if (size_t(channels.size()) > IECurveChannelCount)
        throw EIEException(BadText);
    TIEColorCurves read = *this;
    for (qsizetype i = 0; i < channels.size(); ++i)
        read.SetPoints(size_t(i), PointsOfText(channels[i]));
    *this = std::move(read);
}

void TIEColorCurves::LoadCurveFromFile(const QString& acvFileName)
{
    QFile file(acvFileName);
    if (!file.open(QIODevice::ReadOnly))
        throw EIEException(QStringLiteral("Cannot open %1: %2").arg(acvFileName, file.errorString()).toStdString());
    const QByteArray content = file.read(LargestPreset);
    TByteReader reader(content);
    if ((reader.BE<uint16_t>() & 255) != PresetVersion)
        throw EIEException(BadFile);
    reader.Skip(2);
    TIEColorCurves read;
    for (size_t channel = 0; channel < IECurveChannelCount; ++channel)
        read.SetPoints(channel, PointsOfPreset(reader));
    *this = std::move(read);
}

void TIEColorCurves::SaveCurveToFile(const QString& acvFileName) const
{
    if (acvFileName.isEmpty())
        return;
    std::vector<TPoints> curves(fPoints.begin(), fPoints.end());
    curves.push_back({ { 0, 0 }, { 255, 255 } }); // readers expect a fifth one, for black ink
    QByteArray content;
    QDataStream words(&content, QIODevice::WriteOnly);
    words << PresetVersion << uint16_t(curves.size());
    for (const TPoints& points : curves) {
        words << uint16_t(points.size());
        for (const QPoint point : points)
            words << uint16_t(point.y()) << uint16_t(point.x());
    }
    if (QString error; !IEReplaceFile(acvFileName, content, &error))
        throw EIEException(error.toStdString());
}
