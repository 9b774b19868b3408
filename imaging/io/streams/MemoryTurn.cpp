#include "imaging/io/streams/MemoryTurn.h"

#include "imaging/bitmap/NoMemory.h"

#include <algorithm>
#include <cassert>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <new>

#include <malloc.h>
#include <sys/resource.h>
#include <unistd.h>

namespace {

thread_local TIEMemoryTurn* Present = nullptr;

} // namespace

// Nobody waits for ever: when all wait, the first of them goes on, and to its end, whatever it takes.
class TIEMemoryTurn::TQueue
{
public:
    static TQueue& All()
    {
        static auto* const queue = new TQueue; // threads may still wait while the program ends
        return *queue;
    }

    void Enter()
    {
        const std::lock_guard lock(fMutex);
        ++fTurns;
    }

    void Leave(const TIEMemoryTurn& turn)
    {
        const std::lock_guard lock(fMutex);
        --fTurns;
        fTaken -= turn.fTaken;
        fChanged.notify_all();
    }

    bool Take(TIEMemoryTurn& turn, int64_t bytes)
    {
        std::unique_lock lock(fMutex);
        const auto hasRoom = [&] { return turn.fGoesFirst || fTaken == turn.fTaken || fTaken + bytes <= Shared(); };
        const bool standsInLine = !turn.fGoesFirst && turn.fTaken == 0 && !fWaiting.empty();
        if ((standsInLine || !hasRoom()) && !Wait(lock, turn, hasRoom))
            return false;
        turn.fTaken += bytes;
        fTaken += bytes;
        return true;
    }

    bool WaitForOthers(TIEMemoryTurn& turn)
    {
        std::unique_lock lock(fMutex);
        fTaken -= std::exchange(turn.fTaken, 0);
        turn.fGoesFirst = false;
        return Wait(lock, turn, [&] { return fTaken == 0; });
    }

private:
    bool Wait(std::unique_lock<std::mutex>& lock, TIEMemoryTurn& turn, const std::function<bool()>& hasRoom)
    {
        constexpr std::chrono::milliseconds LookAgain(50); // whether it is stopped
        fWaiting.push_back(&turn);
        fChanged.notify_all();
        const auto isFirst = [&] { return fWaiting.front() == &turn; };
        const auto allWait = [&] { return int(fWaiting.size()) == fTurns; };
        while (!turn.fStopped && !(isFirst() && (allWait() || hasRoom())))
            fChanged.wait_for(lock, LookAgain);
        turn.fGoesFirst = !turn.fStopped && allWait();
        std::erase(fWaiting, &turn);
        fChanged.notify_all();
        return !turn.fStopped;
    }

    std::mutex fMutex;
    std::condition_variable fChanged;
    std::deque<TIEMemoryTurn*> fWaiting;
    int fTurns = 0;
    int64_t fTaken = 0;
};

TIEMemoryTurn::TIEMemoryTurn(const std::atomic<bool>& stopped, int64_t most)
    : fStopped(stopped)
    , fMost(most)
{
    assert(!Present); // the outer one would wait for itself
    Present = this;
    TQueue::All().Enter();
}

// Of what decoders have freed, the system gets much back only when asked to take it.
TIEMemoryTurn::~TIEMemoryTurn()
{
    constexpr int64_t Much = 32 << 20;
    const bool tookMuch = fTaken >= Much;
    Present = nullptr;
    TQueue::All().Leave(*this);
    if (tookMuch)
        malloc_trim(0);
}

TIEMemoryTurn* TIEMemoryTurn::OfThisThread()
{
    return Present;
}

// Decoders and what follows them need about as much again.
int64_t TIEMemoryTurn::Shared()
{
    static const int64_t bytes = [] {
        int64_t memory = int64_t(sysconf(_SC_PHYS_PAGES)) * sysconf(_SC_PAGESIZE);
        rlimit limit;
        if (getrlimit(RLIMIT_AS, &limit) == 0 && limit.rlim_cur != RLIM_INFINITY)
            memory = std::min(memory, int64_t(limit.rlim_cur));
        return memory / 4;
    }();
    return bytes;
}

bool TIEMemoryTurn::Take(int64_t bytes)
{
    return bytes <= fMost - fTaken && TQueue::All().Take(*this, bytes);
}

bool TIEMemoryTurn::WaitForOthers()
{
    return TQueue::All().WaitForOthers(*this);
}

void TIEMemoryTurn::Run(const std::function<void()>& work)
{
    try {
        return work();
    } catch (const std::bad_alloc&) {
        if (!WaitForOthers())
            throw;
    } catch (const EIENoMemory&) {
        if (!WaitForOthers())
            throw;
    }
    work();
}
