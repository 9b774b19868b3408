#include "platform/Ticket.h"

#include <QSet>

#include <condition_variable>
#include <map>
#include <mutex>

namespace {

struct TOrder
{
    std::mutex Lock;
    std::condition_variable Changed;
    std::map<quint64, QSet<QString>> Open;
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
    explicit TPlaceInOrder(const QStringList& files)
    {
        const std::lock_guard lock(Order().Lock);
        Number = ++Order().Last;
        Order().Open[Number] = QSet<QString>(files.begin(), files.end());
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
};

TTicket::TTicket(const QStringList& files)
    : fPlace(std::make_shared<const TPlaceInOrder>(files))
{ }

void TTicket::Wait() const
{
    std::unique_lock lock(Order().Lock);
    const auto mine = Order().Open.find(fPlace->Number);
    Order().Changed.wait(lock, [mine] {
        return std::none_of(
            Order().Open.begin(), mine, [mine](const auto& before) { return before.second.intersects(mine->second); });
    });
}
