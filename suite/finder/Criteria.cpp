#include "suite/finder/Criteria.h"

#include "platform/TrimmedBlanks.h"
#include "suite/finder/Masks.h"

#include <cmath>
#include <system_error>

namespace {

// In whole milliseconds, since a fraction of a day isn't the same number on every day.
qint64 DistanceFromBound(TDateTime value, TDateTime bound)
{
    if (bound == std::trunc(bound))
        value = std::trunc(value);
    else if (std::trunc(bound) == 0)
        value -= std::trunc(value);
    return std::llround((value - bound) * 86'400'000);
}

bool DateTimeInRange(TFileTime time, TDateTime before, TDateTime after)
{
    if (before == 0 && after == 0)
        return true;
    TDateTime value = FileTimeToLocalDateTime(time);
    return (before == 0 || DistanceFromBound(value, before) <= 0)
        && (after == 0 || DistanceFromBound(value, after) >= 0);
}

} // namespace

TTargetPaths TFileCriteria::TargetPaths() const
{
    TTargetPaths plan;
    QStringList masks = SplitDelimitedList(FileName, u';');
    for (const QString& entry : SplitDelimitedList(Location, u';', Qt::CaseSensitive))
        plan.AddFolderAndMasks(entry, masks, Subfolders, MinLevel, MaxLevel);
    for (const QString& line : Paths)
        if (QStringView entry = TrimmedBlanks(line); !entry.isEmpty())
            plan.AddPath(entry, Subfolders, MinLevel, MaxLevel);
    return plan;
}

bool TFileCriteria::Matches(const QString& folder, const QString& fileName) const
{
    if (Filters.isEmpty())
        return true;
    QString path = folder + fileName;
    if (!fileName.contains(u'.'))
        path += u'.';
    for (QStringView filter : Filters) {
        bool includes = filter.startsWith(u'>');
        if (WildcardMatch(path, includes || filter.startsWith(u'<') ? filter.mid(1) : filter))
            return includes;
    }
    return true;
}

TFileAttributeStatus TAttributesCriteria::GetAttributeStatus(TFileAttribute attribute) const
{
    if (attribute & (fOnAttributes | fOffAttributes))
        return attribute & fOnAttributes ? fsSet : fsUnset;
    if (attribute & (fAnyOnAttributes | fAnyOffAttributes))
        return attribute & fAnyOnAttributes ? fsAnySet : fsAnyUnset;
    return fsIgnore;
}

void TAttributesCriteria::SetAttributeStatus(TFileAttribute attribute, TFileAttributeStatus status)
{
    auto put = [attribute](quint32& mask, bool on) { mask = on ? mask | attribute : mask & ~quint32(attribute); };
    put(fOnAttributes, status == fsSet);
    put(fOffAttributes, status == fsUnset);
    put(fAnyOnAttributes, status == fsAnySet);
    put(fAnyOffAttributes, status == fsAnyUnset);
}

bool TAttributesCriteria::Matches(quint32 attributes) const
{
    return !(~attributes & fOnAttributes) && !(attributes & fOffAttributes)
        && (!fAnyOnAttributes || (attributes & fAnyOnAttributes))
        && (!fAnyOffAttributes || (~attributes & fAnyOffAttributes));
}

bool TDateTimeCriteria::Matches(TFileTime created, TFileTime modified, TFileTime accessed) const
{
    return DateTimeInRange(created, CreatedBefore, CreatedAfter)
        && DateTimeInRange(modified, ModifiedBefore, ModifiedAfter)
        && DateTimeInRange(accessed, AccessedBefore, AccessedAfter);
}

bool TContentCriteria::Matches(const QByteArray& nativePath, const std::atomic<bool>* stop) const
{
    try {
        return Phrase().isEmpty() || FileContainsPhrase(nativePath, fPhraseVariants, Options, stop);
    } catch (const std::system_error&) {
        return false;
    }
}

void TSearchCriteria::Clear()
{
    *this = {};
    Attributes.Clear();
}

bool TSearchCriteria::Matches(const QString& folder, const TFindData& data, const std::atomic<bool>* stop) const
{
    return Attributes.Matches(data.Attributes) && Size.Matches(data.Size)
        && TimeStamp.Matches(data.Created, data.Modified, data.Accessed) && Files.Matches(folder, data.Name)
        && Content.Matches(data.NativePath, stop);
}
