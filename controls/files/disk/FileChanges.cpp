#include "controls/files/disk/FileChanges.h"

#include "controls/commands/MovedFiles.h"
#include "controls/files/disk/FileIndex.h"

#include <QHash>

namespace {

bool HasChanged(const TFileEntry& was, const TFileEntry& now)
{
    return was.Modified != now.Modified || was.Size != now.Size || was.IsBroken != now.IsBroken || was.Name != now.Name
        || was.Inode != now.Inode || was.Created != now.Created || was.Attributes != now.Attributes
        || now.Parent; // whose own facts may order it
}

class TComparison
{
public:
    TComparison(const TFileEntries& before, qint64 since)
        : fBefore(before)
        , fKnownSince(since)
        , fSince(std::max(since, QDateTime::currentMSecsSinceEpoch() - SavingTime))
        , fMet(before.size(), false)
    {
        fByName.Reserve(before.size());
        for (size_t i = 0; i < before.size(); ++i)
            fByName.Insert(*before[i], int(i));
    }

    TFileChanges Run(const TFileEntries& now)
    {
        TFileEntries left = Without(now, [this](const TFileEntry& file) {
            const int namesake = Namesake(file);
            return namesake >= 0 && fBefore[size_t(namesake)]->Inode == file.Inode ? namesake : -1;
        });
        if (!left.empty())
            for (size_t i = 0; i < fBefore.size(); ++i)
                if (!fMet[i] && fBefore[i]->Inode)
                    fByInode.insert(fBefore[i]->Inode, int(i));
        for (const TFileEntryPointer& file : left)
            fStillHere.insert({ file->Inode, file->Created });
        left = Without(left, [this](const TFileEntry& file) {
            const int was = Successor(file);
            return Renamed(file) < 0 || (was >= 0 && IsSavedAnew(file, *fBefore[size_t(was)])) ? was : -1;
        });
        left = Without(left, [this](const TFileEntry& file) { return Renamed(file); });
        fChanges.Added = Without(left, [this](const TFileEntry& file) { return Successor(file); });
        for (size_t i = 0; i < fBefore.size(); ++i)
            if (!fMet[i])
                fChanges.Gone.push_back(fBefore[i]);
        return std::move(fChanges);
    }

private:
    // Those for which `find` knows no earlier entry.
    template <typename TFind> TFileEntries Without(const TFileEntries& files, TFind find)
    {
        TFileEntries left;
        for (const TFileEntryPointer& file : files) {
            const int was = find(*file);
            if (was < 0 || fMet[size_t(was)]) {
                left.push_back(file);
                continue;
            }
            fMet[size_t(was)] = true;
            if (HasChanged(*fBefore[size_t(was)], *file))
                fChanges.Changed.push_back({ fBefore[size_t(was)], file });
        }
        return left;
    }

    int Namesake(const TFileEntry& file) const
    {
        const TFileIndex::TFile found = fByName.Find(file);
        return found.Entry && found.Entry->IsFolder == file.IsFolder ? found.Number : -1;
    }

    // The file that this one was before it was saved anew. One that is older than the list came from elsewhere and has
    // replaced it: nobody who chose the name has seen it.
    int Successor(const TFileEntry& file) const
    {
        const int was = Namesake(file);
        const bool isOther = was >= 0 && fBefore[size_t(was)]->Inode && file.Created && file.Created < fKnownSince
            && file.Created != fBefore[size_t(was)]->Created;
        return isOther ? -1 : was;
    }

    // Also when the list has met the new file under the name that it had while it was written.
    bool IsSavedAnew(const TFileEntry& file, const TFileEntry& was) const
    {
        return file.Created > fSince && !fStillHere.contains({ was.Inode, was.Created });
    }

    int Renamed(const TFileEntry& file) const
    {
        const int was = fByInode.value(file.Inode, -1);
        return was >= 0 && !fMet[size_t(was)] && IsSameFile(*fBefore[size_t(was)], file) ? was : -1;
    }

    const TFileEntries& fBefore;
    qint64 fKnownSince;
    qint64 fSince;
    std::vector<bool> fMet;
    TFileIndex fByName;
    QHash<quint64, int> fByInode;
    QSet<std::pair<quint64, qint64>> fStillHere; // number and time of creation
    TFileChanges fChanges;
};

} // namespace

bool IsSameFile(const TFileEntry& a, const TFileEntry& b)
{
    if (a.Inode != b.Inode || a.IsFolder != b.IsFolder || a.Folder != b.Folder)
        return false;
    return a.Created && b.Created ? a.Created == b.Created : a.Modified == b.Modified && a.Size == b.Size;
}

TFileChanges CompareFiles(const TFileEntries& before, const TFileEntries& now, qint64 since)
{
    return TComparison(before, since).Run(now);
}
