#include "platform/Aside.h"

#include "platform/BackgroundWork.h"
#include "platform/EndOfProgram.h"
#include "platform/Volumes.h"

#include <QFile>
#include <QObject>

#include <algorithm>
#include <condition_variable>
#include <list>
#include <mutex>
#include <thread>

namespace {

thread_local bool DriveCameBack = false;

struct TNotes
{
    std::mutex Lock;
    std::condition_variable Changed;
    std::list<const TNoteOfAside*> All;
};

TNotes& Notes()
{
    static auto* const notes = new TNotes; // never deleted, since a drive may be away until the program ends
    return *notes;
}

} // namespace

struct TNoteOfAside
{
    TNoteOfAside(const QByteArray& path, const QByteArray& name)
        : Path(QFile::decodeName(path))
        , Name(QFile::decodeName(name))
    {
        const std::lock_guard guard(Notes().Lock);
        Notes().All.push_back(this);
    }
    ~TNoteOfAside()
    {
        const std::lock_guard guard(Notes().Lock);
        Notes().All.remove(this);
    }
    TNoteOfAside(const TNoteOfAside&) = delete;
    TNoteOfAside& operator=(const TNoteOfAside&) = delete;

    const QString Path, Name;
    const std::chrono::steady_clock::time_point Since = std::chrono::steady_clock::now();
    TWhoIsThere Found = TWhoIsThere::Unknown;
};

void TryUntilDone(const std::function<bool()>& work)
{
    static constexpr std::chrono::milliseconds First(100), Longest(3000);
    const auto run = [work, busy = std::make_shared<TBusyThread>()] {
        auto pause = First;
        do {
            std::this_thread::sleep_for(pause);
            pause = std::min(pause * 2, Longest);
        } while (!work());
    };
    std::thread(run).detach(); // of its own, since another drive may hold the next one for long
}

TFileAside::TFileAside(const QByteArray& path, const QByteArray& nameAside)
    : fNote(std::make_shared<TNoteOfAside>(path, nameAside))
{ }

TWhoIsThere TFileAside::Await(const std::function<TWhoIsThere()>& look) const
{
    constexpr std::chrono::minutes Patience(2);
    constexpr std::chrono::milliseconds LookForStop(100);
    TryUntilDone([look, note = fNote] {
        const TWhoIsThere found = look();
        const std::lock_guard guard(Notes().Lock);
        note->Found = found;
        Notes().Changed.notify_all();
        return found != TWhoIsThere::Unknown;
    });
    const TWorker* const worker = TWorker::OfThisThread();
    const auto end = std::chrono::steady_clock::now() + Patience;
    std::unique_lock lock(Notes().Lock);
    const TWhoIsThere& found = fNote->Found;
    while (worker && !worker->Stopped() && found == TWhoIsThere::Unknown && std::chrono::steady_clock::now() < end)
        Notes().Changed.wait_for(lock, LookForStop);
    DriveCameBack |= found == TWhoIsThere::OldFile;
    return found;
}

bool IEDriveCameBack()
{
    return std::exchange(DriveCameBack, false);
}

QString WhyAside(const QString& path)
{
    std::unique_lock lock(Notes().Lock);
    if (Notes().All.empty())
        return {};
    lock.unlock();
    const QString real = FollowLinks(ListedVolumes(), path);
    lock.lock();
    const auto found = std::ranges::find(Notes().All, real, &TNoteOfAside::Path);
    if (found == Notes().All.end())
        return {};
    return QObject::tr("Its drive has gone away. Until that is back, the file may be called \"%1\" there.")
        .arg((*found)->Name);
}

QStringList LeftAside()
{
    constexpr std::chrono::seconds Moment(2);
    QStringList paths;
    const std::lock_guard guard(Notes().Lock);
    for (const TNoteOfAside* note : Notes().All)
        if (std::chrono::steady_clock::now() - note->Since > Moment)
            paths += note->Path.first(note->Path.lastIndexOf('/') + 1) + note->Name;
    return paths;
}
