// The files in an archive: ZIP, 7z, RAR, tar and the like. Folders aren't entries.
#pragma once

#include "imaging/bitmap/Progress.h"
#include "imaging/io/sources/ArchiveModule.h"
#include "imaging/io/sources/EntryChoice.h"

#include <vector>

struct TIEArchiveEntry
{
    QString Path; // with "/"
    qint64 Size = 0;
    QDateTime Created, Modified;
    bool IsFile = true; // else a link or a device
};

// "/home/a.zip/b/c.png" is the entry "b/c.png" of the file "/home/a.zip". Other names stay whole.
struct TIEArchivePath
{
    QString File;
    QString Entry = {};
};
TIEArchivePath IESplitArchivePath(const QString& name);

// All that fails aborts the work with its reason.
class TIEArchive
{
public:
    // The whole stream is the archive, and outlives it. A file that is compressed by itself is named after `fileName`.
    bool Open(QIODevice& stream, const QString& fileName, const QString& password, const TProgressRec& progress);

    const std::vector<TIEArchiveEntry>& Entries() const { return fEntries; }
    int IndexOf(const QString& path, const TProgressRec& progress) const; // -1: none

    // Within the load's budget. Entries come quickest in their order.
    std::optional<QByteArray> Unpack(int index, const TProgressRec& progress);
    // Nothing is written when one of them is a link, or its path leads out of the folder.
    bool Extract(std::vector<int> indexes, const QString& folder, bool useFullPath, TProgressRec& progress);

private:
    bool HasEntry(int index, const TProgressRec& progress) const;
    std::optional<TIEArchiveWalk::THeader> NextEntry();
    bool Copy(int index, const std::function<bool(QByteArrayView)>& take, const TProgressRec& progress);
    bool AbortWalk(const TProgressRec& progress);

    QIODevice* fStream = nullptr;
    QString fPassword;
    std::vector<TIEArchiveEntry> fEntries;
    std::unique_ptr<TIEArchiveWalk> fWalk;
    int fNext = 0; // the entry that the walk comes to next
};

// What both hubs are asked to extract.
struct TIEExtraction
{
    TIEEntryChoice Entries;
    QString DestFolder;
    bool UseFullPath;
    QString Password;

    // An entry that the name points to takes the place of "all" or of a single index.
    bool From(const QString& fileName, TProgressRec& progress) const;
    bool From(QIODevice& stream, TProgressRec& progress, const TIEArchivePath& path = {}) const;
};
