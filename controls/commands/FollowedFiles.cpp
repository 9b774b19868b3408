#include "controls/commands/FollowedFiles.h"

#include "controls/commands/MovedFiles.h"
#include "controls/files/disk/FileChanges.h"
#include "controls/files/disk/WatchedFolders.h"
#include "platform/BackgroundWork.h"

#include <QFile>
#include <QThread>

#include <mutex>

namespace {

constexpr qsizetype ManyFolders = 1000; // the system has only so many watches for all programs

QStringView FolderOf(const QString& path)
{
    return QStringView(path).left(path.lastIndexOf(QLatin1Char('/')));
}

QSet<QString> FoldersOf(const QList<TFile>& files)
{
    QSet<QString> folders;
    QStringView last;
    for (const TFile& file : files)
        if (const QStringView folder = FolderOf(file.Path); folders.isEmpty() || folder != last) {
            last = folder;
            if (folders.size() < ManyFolders)
                folders += folder.toString();
        }
    return folders;
}

TFileEntryPointer EntryOf(const TFile& file, bool isReplaced = false)
{
    TFileEntry entry;
    entry.Folder = FolderOf(file.Path).toString();
    entry.Name = file.Path.mid(entry.Folder.size() + 1);
    entry.Id = file.Id;
    entry.IsFolder = file.Id.IsFolder;
    entry.IsReplaced = isReplaced;
    return std::make_shared<TFileEntry>(std::move(entry));
}

} // namespace

struct TFollowedFiles::TState
{
    const QStringList Given;
    std::vector<TFile> Files; // where they are
    std::mutex Lock = {}; // for these and all below
    std::mutex MovesLock = {}; // never held while the disk is asked
    TFileMoves Moves = {}; // that the suite has told of, to be followed
    QMultiHash<QString, size_t> Places = {}; // of Files
    QSet<QString> Replaced = {}; // paths to which something came from elsewhere
    QHash<QString, QSet<QByteArray>> Names = {}; // that have changed, to be looked at
    TWatchedFolders Folders = {};

    void Begin(const QList<TFile>& files)
    {
        for (const QString& folder : FoldersOf(files))
            Folders.Add(folder);
        std::vector<std::pair<size_t, TFileId>> asked;
        for (qsizetype i = 0; i < files.size(); ++i)
            if (!files[i].Id.Exists())
                asked.emplace_back(size_t(i), IEIdOfFile(files[i].Path));
        const std::lock_guard lock(Lock);
        for (const auto& [file, id] : asked)
            Files[file].Id = id;
    }

    TFile Find(size_t index)
    {
        constexpr int Attempts = 3; // while other programs go on renaming
        const std::lock_guard lock(Lock);
        const TFile& file = Files[index];
        if (!file.Id.Exists()) // a slow disk hasn't told yet, or there is none: whoever uses the name will find out why
            return file;
        for (int i = 0; i < Attempts && !file.IsThere(); ++i)
            CatchUp();
        return file.IsThere() ? file : TFile();
    }

private:
    void CatchUp()
    {
        if (Places.isEmpty())
            for (size_t i = 0; i < Files.size(); ++i)
                Places.insert(Files[i].Path, i);
        Hear();
        std::unique_lock lock(MovesLock);
        const TFileMoves moves = std::exchange(Moves, {});
        lock.unlock();
        for (const TFileMove& move : moves)
            Follow(move);
        const auto changed = std::exchange(Names, {});
        for (auto names = changed.begin(); names != changed.end(); ++names)
            LookInto(names.key(), *names);
    }

    QStringList Hear()
    {
        const TFolderNews news = Folders.Take();
        for (auto names = news.Names.begin(); names != news.Names.end(); ++names)
            Names[names.key()] += *names;
        Replaced += QSet<QString>(news.Replaced.begin(), news.Replaced.end());
        return news.Replaced;
    }

    // The news of a folder may have come first, or the same again.
    void Follow(const TFileMove& move)
    {
        std::vector<std::pair<size_t, TFile>> moved;
        const QString within = move.From + QLatin1Char('/');
        const bool isFolder = IEIdOfFile(move.To).IsFolder;
        for (auto place = Places.constBegin(); isFolder && place != Places.constEnd(); ++place)
            if (place.key().startsWith(within) && !Files[*place].IsThere())
                moved.emplace_back(*place, TFile { move.To + place.key().mid(move.From.size()), Files[*place].Id });
        for (const size_t file : Places.values(move.From))
            if (!Files[file].IsThere())
                moved.emplace_back(file, TFile { move.To, Files[file].Id });
        QSet<QString> folders;
        for (auto& [index, file] : moved) {
            folders += FolderOf(file.Path).toString();
            if (const TFileId now = IEIdOfFile(file.Path); now.Exists() && now.Volume != file.Id.Volume)
                file.Id = now; // which has given it another number
        }
        for (const QString& folder : std::as_const(folders))
            Folders.Add(folder);
        Take(moved);
    }

    void LookInto(const QString& folder, const QSet<QByteArray>& names)
    {
        QStringList paths;
        TFileEntries before, now;
        for (const QByteArray& name : names)
            if (!name.isEmpty())
                paths += folder + QLatin1Char('/') + QFile::decodeName(name);
        for (const QString& path : std::as_const(paths))
            if (const TFile file = IEFileAt(path); file.Id.Exists())
                now.push_back(EntryOf(file));
        const QStringList justReplaced = Hear(); // whatever was seen there has been told by now
        for (const QString& path : std::as_const(paths))
            for (const size_t file : Places.values(path)) // one of them may be gone
                before.push_back(EntryOf(Files[file], Replaced.contains(path)));
        std::vector<std::pair<size_t, TFile>> moved;
        for (const auto& [was, is] : CompareFiles(before, now).Changed) {
            for (const size_t file : Places.values(was->Path())) // which may have been given twice
                if (IEIsSameFile(Files[file].Id, was->Id))
                    moved.emplace_back(file, is->File());
            if (!justReplaced.contains(is->Path()))
                Replaced.remove(is->Path());
        }
        Take(moved);
    }

    void Take(const std::vector<std::pair<size_t, TFile>>& moved)
    {
        for (const auto& [index, file] : moved)
            Places.remove(Files[index].Path, index);
        for (const auto& [index, file] : moved) {
            Files[index] = file;
            Places.insert(file.Path, index);
        }
    }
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
    : fState([&] {
        QStringList paths;
        for (const TFile& file : files)
            paths += file.Path;
        return std::make_shared<TState>(paths, std::vector<TFile>(files.begin(), files.end()));
    }())
{
    fConnection = QObject::connect(&MovedFiles(), &TMovedFiles::Moved, [state = fState](const TFileMoves& moves) {
        const std::lock_guard lock(state->MovesLock);
        state->Moves += moves;
    });
    for (const QString& folder : FoldersOf(files))
        fState->Folders.Join(folder); // nothing is missed until it begins
    const auto begin = [state = fState, files] { state->Begin(files); };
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

TFollowedFiles::~TFollowedFiles()
{
    QObject::disconnect(fConnection);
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
    QStringList paths;
    for (qsizetype i = 0; i < Given().size(); ++i)
        if (const QString path = Path(i); !path.isEmpty())
            paths += path;
    return paths;
}
