// Loads and saves beside the caller's thread. The workers of one hub take turns, in the order in which they were
// started. None ever calls a view, or waits for its thread: it works on a copy of the view's picture, and leaves
// notices for that thread.
#pragma once

#include "imaging/io/hub/IO.h"

#include <QObject>

#include <condition_variable>
#include <deque>
#include <list>
#include <thread>

class TIEIOThreads;

class TIEIOThread
{
public:
    static TIEIOThread* Current(); // nullptr on other threads

    TZidarUdIO& Owner;
    const std::unique_ptr<TIEIOView> StandIn; // for the owner's view, where it has one
    std::atomic<bool> Cancelled = false;

private:
    friend class TIEIOThreads;
    TIEIOThread(TZidarUdIO& owner, std::unique_ptr<TIEIOView> standIn);

    std::jthread fThread;
};

// Joined before its end. Notices that are left then are dropped.
class TIEIOThreads
{
public:
    void Start(TZidarUdIO& owner, const std::function<void()>& work);
    int Count() const;
    void Cancel();
    void Join();
    void Wait(); // on the thread that started them, their notices are delivered too
    void Suspend(); // returns when all stand still
    void Resume();

    // For the workers.
    void PassGate();
    void Post(std::function<void()> notice);

private:
    void Execute(TIEIOThread& thread, const std::function<void()>& work);
    void Deliver();

    mutable std::mutex fLock;
    std::condition_variable fChanged;
    std::list<std::unique_ptr<TIEIOThread>> fRunning; // it is the first one's turn
    std::list<std::unique_ptr<TIEIOThread>> fEnded;
    std::deque<std::function<void()>> fNotices;
    bool fIsSuspended = false;
    bool fIsWorking = false; // and not at the gate
    QObject fReceiver; // lives on the thread that started the first worker
};
