#include "controls/commands/FollowedFiles.h"

#include "controls/commands/MovedFiles.h"
#include "platform/BriefWork.h"

#include <QThread>

namespace {

QStringView FolderOf(QStringView path)
{
    return path.left(std::max<qsizetype>(path.lastIndexOf(u'/'), 1));
}

QSet<QString> FoldersOf(const QStringList& paths)
{
    constexpr qsizetype ManyFolders = 1000; // the system has only so many watches for all programs
    QSet<QString> folders;
    QStringView last;
    for (const QString& path : paths)
        if (const QStringView folder = FolderOf(path); folder != last && folders.size() < ManyFolders) {
            last = folder;
            folders += folder.toString();
        }
    return folders;
}

void Watch(TWatchedFolders& watches, const QSet<QString>& folders)
{
    for (const QString& folder : folders) {
        watches.Add(folder);
        watches.Add(FolderOf(folder).toString()); // which tells the folder's own new name
    }
}

// Finds names as TMoveIndex does where two files have changed places in one step. The system tells of that as of one
// that goes there and back, and perhaps of the way back a moment later.
class TExchanges
{
public:
    void Add(const TFileMoves& moves)
    {
        for (const TFileMove& move : moves) {
            if (fMayGoBack && fLast.From == move.To && fLast.To == move.From) {
                const QString aside = fLast.To + QChar::Null;
                fIndex.Add({ { fLast.From, aside }, move, { aside, fLast.To } });
                fFreeNames.remove(fLast.From);
                fLast = {};
                fMayGoBack = false;
                continue;
            }
            fIndex.Add({ fLast });
            fLast = move;
            fMayGoBack = !fFreeNames.remove(move.To);
            fFreeNames += move.From;
        }
    }

    QStringList NamesOf(const QString& path) const
    {
        QStringList names = fIndex.NamesOf(path);
        if (!fLast.From.isEmpty())
            names += NewPath(names.constLast(), { fLast });
        return names;
    }

private:
    TMoveIndex fIndex = TMoveIndex(MomentNow());
    TFileMove fLast;
    bool fMayGoBack = false;
    QSet<QString> fFreeNames; // that files have left
};

} // namespace

struct TFollowedFiles::TState
{
    explicit TState(const QList<TFile>& files)
        : AreKnown(!files.isEmpty() && files[0].Id.Exists())
    {
        if (!AreKnown)
            TWatchedFolders::HearMoves(); // what happened before concerned others
        Record = MovedFiles().Record();
        Before = MovedFiles().SinceCommand();
        for (const TFile& file : files) {
            Given += file.Path;
            Ids.push_back(file.Id);
        }
    }

    void Begin()
    {
        Watch(Folders, FoldersOf(Given));
        std::unique_lock lock(Lock);
        std::vector<TFileId> ids = Ids;
        lock.unlock();
        std::vector<bool> wereThere;
        for (size_t i = 0; i < ids.size(); ++i) {
            const TFileId now = IEIdOfFile(Given[qsizetype(i)]);
            if (!ids[i].Exists())
                ids[i] = now;
            wereThere.push_back(IEIsSameFile(now, ids[i]) || Before.NamesOf(Given[qsizetype(i)]).size() == 1);
        }
        lock.lock();
        Ids = std::move(ids);
        WereThere = std::move(wereThere);
    }

    // It is where its identity is. A new file under its name is the same, saved anew, unless another one was moved
    // there.
    TFile Find(size_t index)
    {
        constexpr int Attempts = 3; // while other programs go on renaming
        const std::lock_guard lock(Lock);
        TFileId& id = Ids[index];
        const TFile given { Given[qsizetype(index)], id };
        if (!id.Exists() || given.IsThere()) // a slow disk hasn't told yet, or whoever uses the name will find out why
            return given;
        for (int i = 0; i < Attempts; ++i) {
            CatchUp();
            const QStringList names = Moves.NamesOf(given.Path), exchanged = Exchanges.NamesOf(given.Path);
            for (const QString& name : names + exchanged)
                if (const TFile file { name, id }; file.IsThere()) {
                    Folders.Add(FolderOf(file.Path).toString());
                    return file;
                }
            const TFile now = IEFileAt(names.constLast());
            CatchUp();
            if (Moves.NamesOf(given.Path) != names)
                continue;
            const bool isSavedAnew = AllIsTold && !id.IsFolder && !WereThere.empty() && WereThere[index];
            const bool isOnAnotherVolume = names.size() > 1 && now.Id.Volume != id.Volume; // which gives other numbers
            const bool isOneOfTwo =
                exchanged.constLast() != names.constLast() && IEFileAt(exchanged.constLast()).IsThere();
            if (!now.Id.Exists() || now.Id.IsFolder != id.IsFolder || !(isSavedAnew || isOnAnotherVolume) || isOneOfTwo)
                return {};
            id = now.Id;
            return now;
        }
        return {};
    }

    void CatchUp()
    {
        const TFileMoves moves = MovedFiles().Read(*Record);
        for (const TFileMove& move : moves)
            AllIsTold &= !move.To.isEmpty();
        Moves.Add(moves);
        Exchanges.Add(moves);
    }

    const bool AreKnown; // by more than their names
    QStringList Given;
    std::vector<TFileId> Ids; // of the newest versions
    TMoveIndex Before; // since they were listed
    std::vector<bool> WereThere; // when it began, perhaps saved anew: where the others went isn't known
    std::mutex Lock; // for these and all below
    TWatchedFolders Folders = TWatchedFolders(true);
    bool AllIsTold = true; // else a new file may be any
    std::shared_ptr<TFileMoves> Record;
    TMoveIndex Moves = TMoveIndex(MomentNow());
    TExchanges Exchanges;
};

TFollowedFiles::TFollowedFiles(const QStringList& paths)
    : TFollowedFiles([&] {
        QList<TFile> files;
        for (const QString& path : paths)
            files += { path, {} };
        return files;
    }())
{ }

TFollowedFiles::TFollowedFiles(const QList<TFile>& files)
    : fState(std::make_shared<TState>(files))
{
    for (const QString& folder : FoldersOf(fState->Given))
        fState->AllIsTold &= fState->Folders.Join(folder) || !fState->AreKnown; // nothing is missed until it begins
    const auto begin = [state = fState] { state->Begin(); };
    if (QThread::currentThread() != MovedFiles().thread()) {
        begin();
        return;
    }
    constexpr int Moment = 200; // milliseconds; then it goes on by itself, since a disk may take long to answer
    TBackgroundWork reading;
    reading.Patience = 0;
    reading.Start([begin](TWorker&) { begin(); });
    reading.Finish(Moment);
}

const QStringList& TFollowedFiles::Given() const
{
    return fState->Given;
}

TFile TFollowedFiles::File(qsizetype index) const
{
    return fState->Find(size_t(index));
}

QStringList TFollowedFiles::Paths() const
{
    const auto find = [state = fState] {
        QStringList paths;
        for (qsizetype i = 0; i < state->Given.size(); ++i)
            if (const QString path = state->Find(size_t(i)).Path; !path.isEmpty())
                paths += path;
        return paths;
    };
    if (QThread::currentThread() != MovedFiles().thread())
        return find();
    return RunBriefly(MovedFiles(), find, [](const QStringList&) {}).value_or(Given());
}

void TKeptNames::Set(const QStringList& paths)
{
    const QSet<QString> folders = FoldersOf(paths);
    if (std::exchange(fFolders, folders) == folders)
        return;
    const auto watches = std::make_shared<TWatchedFolders>(true);
    fWork.Start([folders, watches](TWorker&) { Watch(*watches, folders); }, [this, watches] { fWatches = watches; });
}
