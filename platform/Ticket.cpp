#include "platform/Ticket.h"

#include "platform/FileId.h"

#include <QSet>

#include <condition_variable>
#include <map>
#include <mutex>

namespace {

// Hashes of names and of identities. Files that share one by chance only wait for each other.
using TKeysOfFiles = QSet<size_t>;

struct TOrder
{
    std::mutex Lock;
    std::condition_variable Changed;
    std::map<quint64, TKeysOfFiles> Open;
    quint64 Last = 0;
};

TOrder& Order()
{
    static auto* const order = new TOrder; // never deleted, since a worker may outlive the program's end
    return *order;
}

} // namespace

struct TPlaceInOrder
{
    explicit TPlaceInOrder(const QList<TFile>& files)
    {
        TKeysOfFiles keys;
        for (const TFile& file : files) {
            keys += qHash(file.Path);
            if (file.Id.Exists())
                keys += IEHashOfFile(file.Id);
            else
                KnownByName += file.Path;
        }
        const std::lock_guard lock(Order().Lock);
        Number = ++Order().Last;
        Order().Open[Number] = std::move(keys);
    }
    ~TPlaceInOrder()
    {
        const std::lock_guard lock(Order().Lock);
        Order().Open.erase(Number);
        Order().Changed.notify_all();
    }
    TPlaceInOrder(const TPlaceInOrder&) = delete;
    TPlaceInOrder& operator=(const TPlaceInOrder&) = delete;

    quint64 Number;
    QStringList KnownByName;
};

TTicket::TTicket(const QList<TFile>& files)
    : fPlace(std::make_shared<const TPlaceInOrder>(files))
{ }

TTicket::TTicket(const QStringList& paths)
    : TTicket([&] {
        QList<TFile> files;
        for (const QString& path : paths)
            files += { path, {} };
        return files;
    }())
{ }

void TTicket::Wait() const
{
    TKeysOfFiles found;
    for (const QString& path : fPlace->KnownByName)
        if (const TFileId id = IEIdOfFile(path); id.Exists())
            found += IEHashOfFile(id);
    std::unique_lock lock(Order().Lock);
    const auto mine = Order().Open.find(fPlace->Number);
    mine->second += found;
    Order().Changed.wait(lock, [mine] {
        return std::none_of(
            Order().Open.begin(), mine, [mine](const auto& before) { return before.second.intersects(mine->second); });
    });
}
