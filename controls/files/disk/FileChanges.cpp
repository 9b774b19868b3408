#include "controls/files/disk/FileChanges.h"

#include "controls/files/disk/FileIndex.h"
#include "imaging/io/metadata/SeenPictures.h"

#include <QHash>

namespace {

bool HasChanged(const TFileEntry& was, const TFileEntry& now)
{
    return was.Modified != now.Modified || was.Altered != now.Altered || was.Size != now.Size
        || was.IsBroken != now.IsBroken || was.Name != now.Name || was.Id.Number != now.Id.Number
        || was.Id.Created != now.Id.Created || was.Attributes != now.Attributes || was.IsReplaced
        || now.Parent; // whose own facts may order it
}

// Open folders may change names too.
bool LieTogether(const TFileEntry& was, const TFileEntry& now)
{
    return was.Parent && now.Parent ? IEIsSameFile(was.Parent->Id, now.Parent->Id) : was.Folder == now.Folder;
}

class TComparison
{
public:
    explicit TComparison(const TFileEntries& before)
        : fBefore(before)
        , fMet(before.size(), false)
    {
        fByName.Reserve(before.size());
        for (size_t i = 0; i < before.size(); ++i)
            fByName.Insert(*before[i], int(i));
    }

    TFileChanges Run(const TFileEntries& now, bool forCommand)
    {
        TFileEntries left = Without(now, [this](const TFileEntry& file) {
            const int was = Namesake(file);
            return was >= 0 && IEIsSameFile(fBefore[size_t(was)]->Id, file.Id) ? was : -1;
        });
        if (!left.empty())
            for (const bool isMet : { true, false }) // the latter may have been renamed
                for (size_t i = 0; i < fBefore.size(); ++i)
                    if (fMet[i] == isMet)
                        fByIdentity.insert(IEHashOfFile(fBefore[i]->Id), int(i));
        for (const TFileEntryPointer& file : left)
            fNewcomers.Insert(*file);
        left = Without(left, [this](const TFileEntry& file) { return Renamed(file); });
        const size_t known = fChanges.Changed.size();
        fChanges.Added = Without(left, [this](const TFileEntry& file) { return SavedAnew(file); });
        for (size_t i = 0; i < fChanges.Changed.size() && forCommand; ++i) {
            const auto& [was, now] = fChanges.Changed[i];
            const auto isSeen = i < known ? IEHoldsWhatWasSeen : IEIsStillThere;
            if (!now->IsFolder && !isSeen(was->File()))
                fChanges.Unseen.push_back(now);
        }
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
                fChanges.Changed.push_back({ fBefore[size_t(was)], SamePicture(*fBefore[size_t(was)], file) });
        }
        return left;
    }

    static TFileEntryPointer SamePicture(const TFileEntry& was, const TFileEntryPointer& now)
    {
        if (was.Picture() == now->Id.Number)
            return now;
        TFileEntry same = *now;
        same.FirstNumber = was.Picture();
        return std::make_shared<TFileEntry>(std::move(same));
    }

    int Namesake(const TFileEntry& file) const { return fByName.Find(file).Number; }

    int Renamed(const TFileEntry& file) const
    {
        const int found = fByIdentity.value(IEHashOfFile(file.Id), -1);
        if (found < 0)
            return -1;
        const TFileEntry& was = *fBefore[size_t(found)];
        return IEIsSameFile(was.Id, file.Id) && LieTogether(was, file) && !IsBackup(file, was) ? found : -1;
    }

    bool IsBackup(const TFileEntry& file, const TFileEntry& was) const
    {
        return !file.IsFolder && IsBackupName(file.Name, was.Name) && !was.IsReplaced && fNewcomers.Find(was).Entry;
    }

    // No program saves a folder anew, but on some volumes its number changes. A file that was listed under another name
    // isn't new either: a network drive tells of both names for a while.
    int SavedAnew(const TFileEntry& file) const
    {
        const int namesake = Namesake(file);
        if (namesake < 0 || (!file.IsFolder && fByIdentity.contains(IEHashOfFile(file.Id))))
            return -1;
        const TFileEntry& was = *fBefore[size_t(namesake)];
        const bool isSame = !file.IsFolder || was.Id.Created == file.Id.Created;
        const bool isKind = was.IsFolder == file.IsFolder && was.Id.IsLink == file.Id.IsLink;
        return !was.IsReplaced && isKind && isSame && LieTogether(was, file) ? namesake : -1;
    }

    const TFileEntries& fBefore;
    std::vector<bool> fMet;
    TFileIndex fByName, fNewcomers;
    QHash<size_t, int> fByIdentity;
    TFileChanges fChanges;
};

} // namespace

bool IsBackupName(QStringView name, QStringView original)
{
    const QStringView ending = name.mid(std::min(original.size(), name.size()));
    return name.startsWith(original) && !ending.isEmpty() && !ending[0].isLetterOrNumber() && !ending[0].isSpace();
}

TFileChanges CompareFiles(const TFileEntries& before, const TFileEntries& now, bool forCommand)
{
    return TComparison(before).Run(now, forCommand);
}
