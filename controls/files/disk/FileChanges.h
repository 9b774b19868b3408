// What has happened to listed files, found by comparing two readings of their folder.
#pragma once

#include "controls/files/disk/FileEntry.h"

struct TFileChanges
{
    struct TChange
    {
        TFileEntryPointer Was, Now; // also of another name
    };

    std::vector<TChange> Changed;
    TFileEntries Added, Gone;

    bool IsEmpty() const { return Changed.empty() && Added.empty() && Gone.empty(); }
};

// An entry goes with its file when that is renamed, also where several change names in turn. A file that was made after
// `since`, and just now, takes the place of the one whose name it has, as it is when a program saves a picture anew.
TFileChanges CompareFiles(const TFileEntries& before, const TFileEntries& now, qint64 since);

bool IsSameFile(const TFileEntry& a, const TFileEntry& b); // whatever it is called and holds now
