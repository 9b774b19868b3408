#include "platform/IniText.h"

namespace {

bool SameName(QStringView a, QStringView b)
{
    return a.compare(b, Qt::CaseInsensitive) == 0;
}

template <typename TEntries> auto FindKey(TEntries& entries, QStringView key)
{
    return std::find_if(entries.begin(), entries.end(), [&](const auto& entry) { return SameName(entry.Key, key); });
}

} // namespace

TIniText::TIniText(const QStringList& lines)
{
    std::vector<TEntry>* entries = &fHead;
    for (const QString& line : lines) {
        const QString trimmed = line.trimmed();
        const qsizetype equals = line.indexOf(u'=');
        if (trimmed.isEmpty())
            continue;
        if (trimmed.startsWith(u'[') && trimmed.endsWith(u']')) {
            entries = &FindOrAdd(QStringView(trimmed).sliced(1, trimmed.size() - 2)).Entries;
        } else if (trimmed.startsWith(u';') || equals <= 0 || entries == &fHead) {
            entries->push_back({ {}, line });
        } else {
            const QString key = line.left(equals).trimmed();
            if (FindKey(*entries, key) == entries->end())
                entries->push_back({ key, line.mid(equals + 1) });
        }
    }
}

QStringList TIniText::Lines() const
{
    QStringList lines;
    const auto add = [&](const std::vector<TEntry>& entries) {
        for (const TEntry& entry : entries)
            lines += entry.Key.isEmpty() ? entry.Value : entry.Key + u'=' + entry.Value;
        lines += QString();
    };
    if (!fHead.empty())
        add(fHead);
    for (const TSection& section : fSections) {
        lines += u'[' + section.Name + u']';
        add(section.Entries);
    }
    return lines;
}

const TIniText::TSection* TIniText::Find(QStringView section) const
{
    for (const TSection& candidate : fSections) {
        if (SameName(candidate.Name, section))
            return &candidate;
    }
    return nullptr;
}

TIniText::TSection& TIniText::FindOrAdd(QStringView section)
{
    if (const TSection* found = Find(section))
        return fSections[size_t(found - fSections.data())];
    fSections.push_back({ section.toString(), {} });
    return fSections.back();
}

std::optional<QString> TIniText::Value(QStringView section, QStringView key) const
{
    if (const TSection* found = Find(section)) {
        const auto entry = FindKey(found->Entries, key);
        if (entry != found->Entries.end())
            return entry->Value;
    }
    return std::nullopt;
}

void TIniText::SetValue(QStringView section, QStringView key, const QString& value)
{
    auto& entries = FindOrAdd(section).Entries;
    const auto entry = FindKey(entries, key);
    if (entry != entries.end())
        entry->Value = value;
    else
        entries.push_back({ key.toString(), value });
}

void TIniText::DeleteKey(QStringView section, QStringView key)
{
    if (HasSection(section))
        std::erase_if(FindOrAdd(section).Entries, [&](const TEntry& entry) { return SameName(entry.Key, key); });
}

void TIniText::EraseSection(QStringView section)
{
    std::erase_if(fSections, [&](const TSection& candidate) { return SameName(candidate.Name, section); });
}
