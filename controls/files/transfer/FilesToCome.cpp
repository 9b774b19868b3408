#include "controls/files/transfer/FilesToCome.h"

#include "controls/commands/MovedFiles.h"

#include <QFile>

#include <algorithm>
#include <atomic>
#include <set>

namespace {

struct TAll
{
    std::mutex Lock;
    std::shared_mutex Throwing; // shared by those who do: one may wait for its drive
    std::set<TFilesToCome*> Running;
    std::atomic<quint64> Last = 0;
};

TAll& All()
{
    static auto* const all = new TAll; // never deleted, since a worker may outlive the program's end
    return *all;
}

QByteArray FolderOf(const QByteArray& path)
{
    return path.first(std::max<qsizetype>(0, path.lastIndexOf('/')));
}

QSet<size_t> KeysOf(const QByteArray& path, const TFileId& id)
{
    QSet<size_t> keys = { qHash(path) };
    if (id.Exists())
        keys += IEHashOfFile(id);
    return keys;
}

// On cards, photos of one size that were taken in one second share an identity.
QSet<size_t> SureKeysOf(const QByteArray& path, const TFileId& id)
{
    return KeysOf(path, id.NumberLasts ? id : TFileId());
}

} // namespace

TFilesToCome::TFilesToCome()
    : fNumber(++All().Last)
    , fMoves(MovedFiles().Count())
{ }

void TFilesToCome::Add(const QList<TFile>& chosen, bool isMove)
{
    const std::lock_guard lock(All().Lock);
    fIsMove = isMove;
    All().Running.insert(this);
    for (const TFile& file : chosen) {
        const QByteArray path = QFile::encodeName(file.Path);
        const bool isSure = file.Id.NumberLasts || file.Id.IsFolder;
        if (!fChosen.contains(qHash(path)))
            fList.Add(path, TListToCome::ToCome);
        fChosen += KeysOf(path, isSure ? file.Id : TFileId());
        if (!isSure && file.Id.Exists())
            fAlike.insert(IEHashOfFile(file.Id), file.Path);
    }
    fList.Write();
}

void TFilesToCome::NoteTaken(const TPlace& place)
{
    const std::lock_guard lock(All().Lock);
    const QSet<size_t> keys = SureKeysOf(place.Path, place.Id);
    fChosen -= keys;
    fTaken += keys;
    fList.Add(place.Path, TListToCome::Taken);
    fList.Write();
}

void TFilesToCome::Clear()
{
    fOthers = {};
    const std::lock_guard lock(All().Lock);
    All().Running.erase(this);
    fList.Remove();
}

bool TFilesToCome::HasRenamed(const TPlace& place, const TFileId& id) const
{
    const QList<QString> alike = id.Exists() ? fAlike.values(IEHashOfFile(id)) : QList<QString>();
    if (alike.isEmpty())
        return false;
    const TFileMoves moves = MovedFiles().Since(fMoves);
    const QString now = QFile::decodeName(place.Path);
    return std::ranges::any_of(alike, [&](const QString& path) { return NewPath(path, moves) == now; });
}

bool TFilesToCome::OthersNeed(const TPlace& place, TWay way)
{
    if (fOthers.Need(place.Path))
        return true;
    const auto needs = [way](const TFilesToCome* files) { return way == ForGood || files->fIsMove; };
    std::unique_lock lock(All().Lock);
    if (std::ranges::none_of(All().Running, needs))
        return false;
    lock.unlock(); // the volume may not answer
    const TFileId id = IEIdOfFile(place.Folder.Handle(), place.Name());
    const QSet<size_t> own = SureKeysOf(place.Path, id);
    QSet<size_t> keys = KeysOf(place.Path, id); // and those of the folders around it
    for (QByteArray folder = FolderOf(place.Path); !folder.isEmpty(); folder = FolderOf(folder))
        keys += KeysOf(folder, IEIdOfFile(QFile::decodeName(folder)));
    lock.lock();
    return std::ranges::any_of(All().Running, [&](const TFilesToCome* files) {
        const bool isEarlier = files->fNumber < fNumber;
        return needs(files) && !files->fTaken.intersects(own)
            && (files->fChosen.intersects(isEarlier ? keys : own) || (isEarlier && files->HasRenamed(place, id)));
    });
}

std::shared_lock<std::shared_mutex> TFilesToCome::NoteThrownOut(
    const TOpenFolder& folder, const QByteArray& name, const QByteArray& inTrash) const
{
    std::shared_lock going(All().Throwing);
    struct stat facts;
    if (fstat(folder.Handle(), &facts) != 0)
        return going;
    const std::lock_guard lock(All().Lock);
    for (TFilesToCome* files : All().Running)
        if (files->fNumber < fNumber)
            files->fThrownOut[{ NumberOf(facts), name }] = inTrash;
    return going;
}

bool TFilesToCome::AwaitTrash() const
{
    {
        const std::lock_guard lock(All().Lock);
        if (fThrownOut.empty()) // else it might wait for another drive, which hangs
            return false;
    }
    const std::lock_guard going(All().Throwing);
    return true;
}

QByteArray TFilesToCome::FindInTrash(const TPlace& place) const
{
    struct stat folder;
    if (fstat(place.Folder.Handle(), &folder) != 0)
        return {};
    const std::lock_guard lock(All().Lock);
    const auto found = fThrownOut.find({ NumberOf(folder), place.Name() });
    return found == fThrownOut.end() ? QByteArray() : found->second;
}

TOpenFolder TFilesToCome::Open(const QByteArray& folder) const
{
    TOpenFolder opened(folder + '/');
    if (opened.IsOpen() || folder.isEmpty())
        return opened;
    const TOpenFolder above = Open(FolderOf(folder));
    const TPlace place { above, folder };
    const QByteArray inTrash = FindInTrash(place);
    return inTrash.isEmpty() ? TOpenFolder(above, place.Name()) : TOpenFolder(inTrash);
}

void TFilesToCome::AddThrownOut(const TOpenFolder& folder, std::vector<TOpenFolder::TItem>& items) const
{
    struct stat facts;
    if (fstat(folder.Handle(), &facts) != 0)
        return;
    QSet<QByteArray> names;
    for (const TOpenFolder::TItem& item : items)
        names += item.Name;
    const std::lock_guard lock(All().Lock);
    for (auto at = fThrownOut.lower_bound({ NumberOf(facts), {} });
         at != fThrownOut.end() && at->first.first == NumberOf(facts); ++at)
        if (const QByteArray& name = at->first.second; !names.contains(name))
            items.push_back({ name, false, false });
}
