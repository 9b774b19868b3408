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
    TFileEntries Unseen; // of the changed ones: they may hold other pictures than those that were seen

    bool IsEmpty() const { return Changed.empty() && Added.empty() && Gone.empty(); }
};

// "photo.jpg~", which a program keeps beside the "photo.jpg" that it saves anew.
bool IsBackupName(QStringView name, QStringView original);

// The one rule for "renamed, saved anew, or another file?": an entry goes with its file, whatever that is called by
// now. Where the file is no more, a new one under its name is the same picture, which a program has saved anew; but not
// one that came from elsewhere (TFileEntry::IsReplaced). Where a command is going to take it, it has to be the one that
// was seen, too.
TFileChanges CompareFiles(const TFileEntries& before, const TFileEntries& now, bool forCommand = false);
