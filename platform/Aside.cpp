#include "platform/Aside.h"

#include "platform/BackgroundWork.h"
#include "platform/EndOfProgram.h"
#include "platform/Volumes.h"

#include <QFile>
#include <QObject>

#include <condition_variable>
#include <list>
#include <mutex>
#include <thread>

namespace {

thread_local bool DriveCameBack = false;

struct TFileAside
{
    QString Path, Name;
    TWhoIsThere Found = TWhoIsThere::Unknown;
};

struct TFilesAside
{
    std::mutex Lock;
    std::condition_variable Changed;
    std::list<std::shared_ptr<TFileAside>> All;
};

TFilesAside& Files()
{
    static auto* const files = new TFilesAside; // never deleted, since a drive may be away until the program ends
    return *files;
}

} // namespace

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

TWhoIsThere AwaitOrder(const QByteArray& path, const QByteArray& aside, const std::function<TWhoIsThere()>& look)
{
    constexpr std::chrono::minutes Patience(2);
    constexpr std::chrono::milliseconds LookForStop(100);
    TFilesAside& files = Files();
    const auto file = std::make_shared<TFileAside>(QFile::decodeName(path), QFile::decodeName(aside));
    std::unique_lock lock(files.Lock);
    files.All.push_back(file);
    TryUntilDone([=, &files] {
        const TWhoIsThere found = look();
        if (found == TWhoIsThere::Unknown)
            return false;
        const std::lock_guard guard(files.Lock);
        file->Found = found;
        files.All.remove(file);
        files.Changed.notify_all();
        return true;
    });
    const TWorker* const worker = TWorker::OfThisThread();
    const auto end = std::chrono::steady_clock::now() + Patience;
    while (
        worker && !worker->Stopped() && file->Found == TWhoIsThere::Unknown && std::chrono::steady_clock::now() < end)
        files.Changed.wait_for(lock, LookForStop);
    DriveCameBack |= file->Found == TWhoIsThere::OldFile;
    return file->Found;
}

bool IEDriveCameBack()
{
    return std::exchange(DriveCameBack, false);
}

QString WhyAside(const QString& path)
{
    TFilesAside& files = Files();
    std::unique_lock lock(files.Lock);
    if (files.All.empty())
        return {};
    const auto all = files.All;
    lock.unlock();
    const QString real = FollowLinks(ListedVolumes(), path);
    for (const auto& file : all)
        if (file->Path == real)
            return QObject::tr("Its drive has gone away. Until that is back, the file may be called \"%1\" there.")
                .arg(file->Name);
    return {};
}
