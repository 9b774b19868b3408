// Finds files among many by folder and name.
#pragma once

#include "controls/files/disk/FileEntry.h"

#include <QSet>

class TFileIndex
{
public:
    struct TFile
    {
        const TFileEntry* Entry = nullptr;
        int Number = -1; // as it was given

        bool operator==(const TFile& other) const
        {
            return Entry->Name == other.Entry->Name && Entry->Folder == other.Entry->Folder
                && Entry->ForeignName == other.Entry->ForeignName;
        }
        friend size_t qHash(const TFile& file, size_t seed) { return qHash(file.Entry->Name, seed); }
    };

    void Insert(const TFileEntry& entry, int number = 0) { fFiles.insert({ &entry, number }); }
    void Remove(const TFileEntry& entry) { fFiles.remove({ &entry }); }
    void Clear() { fFiles = {}; }
    void Reserve(size_t count) { fFiles.reserve(qsizetype(count)); }
    bool IsEmpty() const { return fFiles.isEmpty(); }

    // The one that has the folder and name of this; without an entry when there is none.
    TFile Find(const TFileEntry& like) const
    {
        const auto found = fFiles.constFind({ &like });
        return found == fFiles.constEnd() ? TFile() : *found;
    }

private:
    QSet<TFile> fFiles;
};
