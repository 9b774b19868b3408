#include "imaging/io/metadata/TrueDicomTags.h"

#include "imaging/bitmap/PictureChange.h"
#include "imaging/io/dicom/DicomTags.h"

#include <QStringList>

#include <array>
#include <cmath>

namespace {

struct TTag
{
    uint16_t Group, Element;
};

// The distances of rows and of columns, in millimetres.
constexpr TTag Spacings[] = { { 0x0028, 0x0030 }, { 0x0018, 0x1164 }, { 0x0018, 0x2010 } };
constexpr TTag Orientation { 0x0020, 0x0037 }, Position { 0x0020, 0x0032 }, PatientOrientation { 0x0020, 0x0020 };

// Pictures: the icon, and what private tags may hold.
constexpr TTag Icon { 0x0088, 0x0200 };
// Places in pixels: regions of an ultrasound picture, shutters, collimators, drawings, the shape of a pixel.
constexpr TTag InPixels[] = { { 0x0018, 0x6011 }, { 0x0018, 0x1600 }, { 0x0018, 0x1602 }, { 0x0018, 0x1604 },
    { 0x0018, 0x1606 }, { 0x0018, 0x1608 }, { 0x0018, 0x1610 }, { 0x0018, 0x1612 }, { 0x0018, 0x1620 },
    { 0x0018, 0x1700 }, { 0x0018, 0x1702 }, { 0x0018, 0x1704 }, { 0x0018, 0x1706 }, { 0x0018, 0x1708 },
    { 0x0018, 0x1710 }, { 0x0018, 0x1712 }, { 0x0018, 0x1720 }, { 0x0028, 0x0034 }, { 0x0070, 0x0001 } };

using TNumbers = std::vector<double>;

TNumbers NumbersIn(const TIEDicomTags& tags, TTag tag)
{
    TNumbers numbers;
    if (tags.GetTag(tag.Group, tag.Element))
        for (const QString& text : tags.GetTagString(tag.Group, tag.Element).split(u'\\'))
            numbers.push_back(text.trimmed().toDouble());
    return numbers;
}

// The first in the list or within it.
TNumbers FindNumbers(const TIEDicomTags& tags, TTag tag, size_t count)
{
    int index = 0;
    const TIEDicomTags* const owner = tags.FindNestedTag(tag.Group, tag.Element, index);
    TNumbers numbers = owner ? NumbersIn(*owner, tag) : TNumbers();
    return numbers.size() == count ? numbers : TNumbers();
}

TNumbers FindNumbers(const TIEDicomTags& tags, const TIEDicomTags& all, TTag tag, size_t count)
{
    const TNumbers own = FindNumbers(tags, tag, count);
    return own.empty() ? FindNumbers(all, tag, count) : own;
}

void SetNumbers(TIEDicomTags& tags, TTag tag, const TNumbers& numbers)
{
    constexpr int Longest = 16; // of a decimal string
    QStringList texts;
    for (const double number : numbers) {
        QString text;
        for (int digits = 12; digits > 0 && (text.isEmpty() || text.size() > Longest); --digits)
            text = QString::number(std::abs(number) < 1e-9 ? 0 : number, 'g', digits);
        texts += text;
    }
    tags.SetTagString(tag.Group, tag.Element, texts.join(u'\\'));
}

// How the pixels of the old picture lie, and those of the new one in it.
class TPlane
{
public:
    TPlane(const TIEDicomTags& tags, const TIEDicomTags& all, const TIEPictureChange& change)
        : fToOld(change.Move ? change.Move->inverted(&fIsKnown) : QTransform())
        , fSpacing(FindNumbers(tags, all, Spacings[0], 2))
        , fOrientation(FindNumbers(tags, all, Orientation, 6))
    { }

    // A side of a new pixel, in those of old ones.
    QPointF Side(bool down) const
    {
        return down ? QPointF(fToOld.m21(), fToOld.m22()) : QPointF(fToOld.m11(), fToOld.m12());
    }

    TNumbers Spacing(const TNumbers& old) const
    {
        const auto length = [&](QPointF side) { return std::hypot(side.x() * old[1], side.y() * old[0]); };
        return fIsKnown && old.size() == 2 ? TNumbers { length(Side(true)), length(Side(false)) } : TNumbers();
    }

    TNumbers Directions(const TNumbers& old) const
    {
        if (!fIsKnown || old.size() != 6)
            return {};
        TNumbers directions;
        for (const bool down : { false, true }) {
            const std::array<double, 3> way = InPatient(Side(down), old);
            const double length = std::hypot(way[0], way[1], way[2]);
            for (const double part : way)
                directions.push_back(part / length);
        }
        return directions;
    }

    // Of the middle of the first pixel.
    TNumbers Corner(const TNumbers& old) const
    {
        if (!fIsKnown || old.size() != 3 || fSpacing.empty() || fOrientation.empty())
            return {};
        constexpr QPointF Middle(0.5, 0.5);
        const std::array<double, 3> way = InPatient(fToOld.map(Middle) - Middle, fOrientation);
        return { old[0] + way[0], old[1] + way[1], old[2] + way[2] };
    }

    // Letters for the ways that rows and columns run: "L\P".
    QString Letters(const QString& old) const
    {
        const QStringList ways = old.trimmed().split(u'\\');
        if (!fIsKnown || ways.size() != 2)
            return {};
        QStringList now;
        for (const bool down : { false, true }) {
            const QPointF side = Side(down);
            const bool isAlongRow = qFuzzyIsNull(side.y());
            if (!isAlongRow && !qFuzzyIsNull(side.x()))
                return {};
            now += (isAlongRow ? side.x() : side.y()) > 0 ? ways[!isAlongRow] : Opposite(ways[!isAlongRow]);
        }
        return now.join(u'\\');
    }

private:
    std::array<double, 3> InPatient(QPointF way, const TNumbers& directions) const
    {
        const double row = way.x() * (fSpacing.empty() ? 1 : fSpacing[1]);
        const double column = way.y() * (fSpacing.empty() ? 1 : fSpacing[0]);
        const auto part = [&](size_t i) { return directions[i] * row + directions[i + 3] * column; };
        return { part(0), part(1), part(2) };
    }

    static QString Opposite(QString way)
    {
        constexpr QStringView Letters = u"ALHPRF";
        for (QChar& letter : way)
            if (const qsizetype at = Letters.indexOf(letter); at >= 0)
                letter = Letters[(at + 3) % 6];
        return way;
    }

    bool fIsKnown = false;
    QTransform fToOld;
    TNumbers fSpacing, fOrientation;
};

void Replace(TIEDicomTags& tags, TTag tag, const TNumbers& numbers)
{
    if (!tags.GetTag(tag.Group, tag.Element))
        return;
    if (numbers.empty())
        tags.DeleteTag(tag.Group, tag.Element, true);
    else
        SetNumbers(tags, tag, numbers);
}

void Move(TIEDicomTags& tags, const TPlane& plane)
{
    for (const TTag& spacing : Spacings)
        Replace(tags, spacing, plane.Spacing(NumbersIn(tags, spacing)));
    Replace(tags, Position, plane.Corner(NumbersIn(tags, Position)));
    Replace(tags, Orientation, plane.Directions(NumbersIn(tags, Orientation)));
    if (const auto [group, element] = PatientOrientation; tags.GetTag(group, element)) {
        const QString letters = plane.Letters(tags.GetTagString(group, element));
        tags.DeleteTag(group, element, true);
        if (!letters.isEmpty())
            tags.SetTagString(group, element, letters);
    }
    for (const TTag& tag : InPixels)
        tags.DeleteTag(tag.Group, tag.Element, true);
}

// Groups of overlays and curves, and large private values.
bool MayHoldPixels(const TIEDicomTag& tag)
{
    constexpr int LargestHarmless = 512;
    const bool isBinary = tag.DataType == dvOB || tag.DataType == dvOW || tag.DataType == dvUN;
    return (tag.Group & 0xFF00) == 0x6000 || (tag.Group & 0xFF00) == 0x5000
        || (tag.Group == Icon.Group && tag.Element == Icon.Element)
        || (tag.Group % 2 && isBinary && tag.DataLen() > LargestHarmless);
}

void Mend(TIEDicomTags& tags, const TPlane* plane)
{
    for (int i = tags.Count() - 1; i >= 0; --i)
        if (MayHoldPixels(*tags.GetTag(i)))
            tags.DeleteTag(i);
        else if (TIEDicomItems* const items = tags.GetTagChildren(i))
            for (TIEDicomTags& item : *items)
                Mend(item, plane);
    if (plane)
        Move(tags, *plane);
}

} // namespace

void IEMakeDicomTagsTrue(TIEDicomTags& tags, const TIEPictureChange& change, const TIEDicomTags& all)
{
    const TPlane plane(tags, all, change);
    Mend(tags, change.KeepsPlaces() ? nullptr : &plane);
}
