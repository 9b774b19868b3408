// What a search looks for. Plain values: copy them by assignment.
#pragma once

#include "suite/finder/ContentScan.h"
#include "suite/finder/FindData.h"
#include "suite/finder/TargetPaths.h"

struct TFileCriteria
{
    QString FileName; // masks, separated by ";"
    QString Location; // folder entries (see TargetPaths.h), separated by ";"
    QStringList Paths; // more entries, each followed by a name or mask of its own
    bool Subfolders = true;
    quint16 MinLevel = 0;
    quint16 MaxLevel = 0;
    QStringList Filters; // masks of whole paths; the first that fits decides: with ">" before it for, else against

    void Clear() { *this = {}; }
    TTargetPaths TargetPaths() const;
    bool Matches(const QString& folder, const QString& fileName) const; // by the filters
};

enum TFileAttributeStatus : uint8_t { fsIgnore, fsSet, fsUnset, fsAnySet, fsAnyUnset };

// At first hidden files, system files and folders don't match; after Clear everything does.
class TAttributesCriteria
{
public:
    void Clear() { fOnAttributes = fOffAttributes = fAnyOnAttributes = fAnyOffAttributes = 0; }
    TFileAttributeStatus GetAttributeStatus(TFileAttribute attribute) const;
    void SetAttributeStatus(TFileAttribute attribute, TFileAttributeStatus status);
    quint32 OffAttributes() const { return fOffAttributes; }
    bool Matches(quint32 attributes) const;
    bool operator==(const TAttributesCriteria&) const = default;

private:
    quint32 fOnAttributes = 0;
    quint32 fOffAttributes = faHidden | faSystem | faDirectory;
    quint32 fAnyOnAttributes = 0;
    quint32 fAnyOffAttributes = 0;
};

// Bounds are included; 0 is none. A date alone stands for its whole day, a time alone for that time on any day.
struct TDateTimeCriteria
{
    TDateTime CreatedBefore = 0, CreatedAfter = 0;
    TDateTime ModifiedBefore = 0, ModifiedAfter = 0;
    TDateTime AccessedBefore = 0, AccessedAfter = 0;

    void Clear() { *this = {}; }
    bool Matches(TFileTime created, TFileTime modified, TFileTime accessed) const;
    bool operator==(const TDateTimeCriteria&) const = default;
};

struct TSizeCriteria
{
    qint64 Min = 0, Max = 0; // bytes, included; 0 is no bound

    void Clear() { *this = {}; }
    bool Matches(qint64 size) const { return (Min == 0 || size >= Min) && (Max == 0 || size <= Max); }
    bool operator==(const TSizeCriteria&) const = default;
};

class TContentCriteria
{
public:
    void Clear() { *this = {}; }
    const QString& Phrase() const { return fPhraseVariants.Unicode; }
    void SetPhrase(const QString& phrase) { fPhraseVariants = BuildPhraseVariants(phrase); }
    bool Matches(const QByteArray& nativePath, const std::atomic<bool>* stop = nullptr) const;

    TContentSearchOptions Options;

private:
    TStringVariants fPhraseVariants;
};

struct TSearchCriteria
{
    TFileCriteria Files;
    TAttributesCriteria Attributes;
    TDateTimeCriteria TimeStamp;
    TSizeCriteria Size;
    TContentCriteria Content;

    void Clear();
    bool Matches(const QString& folder, const TFindData& data, const std::atomic<bool>* stop = nullptr) const;
};
