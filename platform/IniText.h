// The content of a settings file. Keeps the order and the comments of what it read.
#pragma once

#include "platform/TextFile.h"

#include <optional>
#include <vector>

class TIniText
{
public:
    TIniText() = default;
    explicit TIniText(const QStringList& lines);
    QStringList Lines() const;

    bool HasSection(QStringView section) const { return Find(section) != nullptr; }
    std::optional<QString> Value(QStringView section, QStringView key) const;
    void SetValue(QStringView section, QStringView key, const QString& value);
    void DeleteKey(QStringView section, QStringView key);
    void EraseSection(QStringView section);

private:
    struct TEntry
    {
        QString Key; // empty: Value is a line kept as it is
        QString Value;
    };
    struct TSection
    {
        QString Name;
        std::vector<TEntry> Entries;
    };

    const TSection* Find(QStringView section) const;
    TSection& FindOrAdd(QStringView section);

    std::vector<TEntry> fHead; // lines before the first section
    std::vector<TSection> fSections;
};
