#include "platform/Ticket.h"

#include "platform/BackgroundWork.h"
#include "platform/Drives.h"
#include "platform/FileId.h"
#include "platform/OpenFolder.h"

#include <QFile>
#include <QObject>
#include <QSet>

#include <condition_variable>
#include <map>
#include <mutex>

namespace {

// Hashes of names and of identities. Files that share one by chance only wait for each other.
struct TKeys
{
    QSet<size_t> Files, Above; // the folders that they are in, which many may share without waiting for each other

    bool MustFollow(const TKeys& earlier, TTicket::TUse use) const
    {
        return Files.intersects(earlier.Files) || Above.intersects(earlier.Files)
            || (use != TTicket::Moves && Files.intersects(earlier.Above));
    }
};

struct TOrder
{
    std::mutex Lock;
    std::condition_variable Changed;
    std::map<quint64, const TKeys*> Open;
    quint64 Last = 0;
};

TOrder& Order()
{
    static auto* const order = new TOrder; // never deleted, since a worker may outlive the program's end
    return *order;
}

// False where it was known, and so is all above it.
bool Add(QSet<size_t>& keys, size_t key)
{
    const qsizetype before = keys.size();
    keys += key;
    return keys.size() > before;
}

QStringView FolderOf(QStringView path)
{
    return path.first(std::max<qsizetype>(0, path.lastIndexOf(u'/')));
}

} // namespace

struct TPlaceInOrder
{
    TPlaceInOrder(const QList<TFile>& files, TTicket::TUse use)
        : Use(use)
    {
        for (const TFile& file : files) {
            Keys.Files += qHash(file.Path);
            if (file.Id.Exists())
                Keys.Files += IEHashOfFile(file.Id);
            else
                KnownByName += file.Path;
            QStringView folder = FolderOf(file.Path);
            Folders += folder.toString();
            while (!folder.isEmpty() && Add(Keys.Above, qHash(folder)))
                folder = FolderOf(folder);
        }
        const std::lock_guard lock(Order().Lock);
        Number = ++Order().Last;
        if (use != TTicket::Reads)
            Order().Open[Number] = &Keys;
    }
    ~TPlaceInOrder()
    {
        const std::lock_guard lock(Order().Lock);
        Order().Open.erase(Number);
        Order().Changed.notify_all();
    }
    TPlaceInOrder(const TPlaceInOrder&) = delete;
    TPlaceInOrder& operator=(const TPlaceInOrder&) = delete;

    const TTicket::TUse Use;
    TKeys Keys;
    quint64 Number;
    QStringList KnownByName;
    QSet<QString> Folders;
};

TTicket::TTicket(const QList<TFile>& files, TUse use)
    : fPlace(std::make_shared<TPlaceInOrder>(files, use))
{ }

TTicket::TTicket(const QStringList& paths, TUse use)
    : TTicket(
        [&] {
            QList<TFile> files;
            for (const QString& path : paths)
                files += { path, {} };
            return files;
        }(),
        use)
{ }

void TTicket::Wait(const TWorker* stops) const
{
    TKeys found;
    for (const QString& path : fPlace->KnownByName)
        if (const TFileId id = IEIdOfFile(path); id.Exists())
            found.Files += IEHashOfFile(id);
    // Behind links, and whatever they are called by now.
    TUse use = fPlace->Use;
    for (const QString& path : fPlace->Folders) {
        TOpenFolder folder(QFile::encodeName(path + '/'));
        if (use == Moves && DriveOf(folder.Handle()).HasFilesAside()) // else stars are missing there
            use = Writes;
        while (folder.IsOpen() && Add(found.Above, IEHashOfFile(IEIdOfFile(folder.Handle()))))
            folder = TOpenFolder(folder, "..");
    }
    std::unique_lock lock(Order().Lock);
    TKeys& mine = fPlace->Keys;
    mine.Files += found.Files;
    mine.Above += found.Above;
    const auto isMyTurn = [&] {
        const auto end = Order().Open.lower_bound(fPlace->Number);
        return std::none_of(
            Order().Open.begin(), end, [&](const auto& before) { return mine.MustFollow(*before.second, use); });
    };
    while (!(stops && stops->Stopped()) && !Order().Changed.wait_for(lock, TWorker::Patience, isMyTurn))
        if (TWorker* const worker = TWorker::OfThisThread())
            worker->Report(TWorker::Waits, QObject::tr("waiting for what is still being done to these files"));
}
