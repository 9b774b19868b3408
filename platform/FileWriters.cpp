#include "platform/FileWriters.h"

#include "platform/BackgroundWork.h"
#include "platform/Drives.h"
#include "platform/FileId.h"
#include "platform/OpenFolder.h"
#include "platform/TemporaryFile.h"

#include <QDeadlineTimer>
#include <QFile>
#include <QObject>
#include <QScopeGuard>

#include <cerrno>
#include <csignal>
#include <fcntl.h>
#include <map>
#include <mutex>
#include <optional>
#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <thread>
#include <unistd.h>

namespace {

// After which nobody seems to write any more, where the system doesn't tell: on network drives, and of files of others.
constexpr std::chrono::seconds Rest(2), RestOfOthers(8);

// Other computers write there, too.
bool IsOnNetwork(int known, const struct stat& facts)
{
    const bool isOnDisk = major(facts.st_dev) != 0; // which spares the longer question
    return !isOnDisk && DriveOf(known).IsNetwork;
}

// None where the system doesn't know, as of files of others.
std::optional<bool> IsOpenToWrite(int known, bool isOnNetwork)
{
    // Network drives tell the truth only about a file that was just opened.
    const int file = open(PathOfHandle(known).constData(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
    if (file < 0)
        return errno == EWOULDBLOCK ? std::optional(true) : std::nullopt;
    const auto end = qScopeGuard([file] { close(file); });
    if (isOnNetwork) {
        std::ignore = IEIsGone(file);
        return {};
    }
    fcntl(file, F_SETSIG, SIGURG); // tells of whoever opens it in this very moment; by default it is ignored
    if (fcntl(file, F_SETLEASE, F_RDLCK) != 0)
        return errno == EAGAIN ? std::optional(true) : std::nullopt;
    fcntl(file, F_SETLEASE, F_UNLCK); // who opens it waits for that
    return false;
}

// What those of the volumes have told last.
class TClocks
{
public:
    void Add(const TFileStamp& newFile)
    {
        constexpr std::chrono::seconds Counts(10); // for many photos; it may be set, or another one take its place
        const std::lock_guard lock(fLock);
        fClocks[newFile.Device] = { newFile.Time, QDeadlineTimer(Counts) };
    }
    std::chrono::nanoseconds LeastAge(const TFileStamp& file)
    {
        const std::lock_guard lock(fLock);
        const auto found = fClocks.find(file.Device);
        const bool counts = found != fClocks.end() && !found->second.second.hasExpired();
        return std::chrono::nanoseconds(counts ? found->second.first - file.Time : 0);
    }

private:
    std::mutex fLock;
    std::map<quint64, std::pair<qint64, QDeadlineTimer>> fClocks;
};

// What is left of that time, by the clock of the volume, which tells the time of a new file: that of this computer may
// differ.
std::chrono::nanoseconds LeftToRest(const TFileStamp& file, const TOpenFolder& folder, std::chrono::nanoseconds rest)
{
    constexpr std::chrono::nanoseconds None(0);
    static auto* const clocks = new TClocks; // never deleted, since files may be saved to the very end
    if (clocks->LeastAge(file) > rest)
        return None;
    if (!DriveOf(folder.Handle()).WritesAtOnce)
        return file.Time != 0 ? None : rest; // it is told only after a while
    TTemporaryFile made;
    const int clock = made.Create(folder, 0600);
    const int known = open(PathOfHandle(clock).constData(), O_PATH | O_CLOEXEC);
    close(clock); // some network drives tell it only now
    const TFileStamp now = IEStampOfFile(known);
    close(known);
    clocks->Add(now);
    const std::chrono::nanoseconds age(now.Time - file.Time);
    const bool isExact = rest == RestOfOthers; // cards count by two seconds, and shares from when the writing began
    return std::chrono::abs(age) > rest ? None : isExact ? rest - std::max(age, None) : rest;
}

// Windows shares tell only the time at which the writing began until it ends. But they lend a file as a whole, and only
// while nobody else has it open.
bool IsOpenOnShare(int known, const TOpenFolder& folder)
{
    if (DriveOf(folder.Handle()).ReplacesOpenFiles)
        return false;
    const int file = open(PathOfHandle(known).constData(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
    fcntl(file, F_SETSIG, SIGURG); // as above
    const bool isOpen = fcntl(file, F_SETLEASE, F_WRLCK) != 0 && errno == EAGAIN;
    close(file);
    return isOpen;
}

class TWritten
{
public:
    void Add(const TFileStamp& file)
    {
        constexpr size_t Many = 10'000;
        const std::lock_guard lock(fLock);
        if (fFiles.size() == Many)
            fFiles.clear();
        fFiles[file.File] = file;
    }
    bool Has(const TFileStamp& file)
    {
        const std::lock_guard lock(fLock);
        const auto found = fFiles.find(file.File);
        return found != fFiles.end() && found->second == file;
    }

private:
    std::mutex fLock;
    std::map<quint64, TFileStamp> fFiles;
};

TWritten& Written()
{
    static auto* const written = new TWritten; // never deleted, since files may be saved to the very end
    return *written;
}

// Since somebody waited for a file first: who comes later doesn't wait as long again.
class TWaits
{
public:
    bool AreOver(const TFileStamp& file)
    {
        constexpr std::chrono::seconds Longest(10);
        const std::lock_guard lock(fLock);
        return fEnds.try_emplace({ file.Device, file.File }, Longest).first->second.hasExpired();
    }
    void Forget(const TFileStamp& file)
    {
        const std::lock_guard lock(fLock);
        fEnds.erase({ file.Device, file.File });
    }

private:
    std::mutex fLock;
    std::map<std::pair<quint64, quint64>, QDeadlineTimer> fEnds;
};

} // namespace

bool IEAwaitWriters(const TOpenFolder& folder, const QByteArray& name, TLook* look)
{
    constexpr std::chrono::milliseconds Pause(50);
    static auto* const waits = new TWaits; // never deleted either
    int file = OpenToAsk(folder.Handle(), name);
    const auto end = qScopeGuard([&file] { close(file); });
    struct stat facts;
    if (fstat(file, &facts) != 0 || !S_ISREG(facts.st_mode)) // who uses it finds out why
        return true;
    TWorker* const worker = TWorker::OfThisThread();
    const bool isOnNetwork = IsOnNetwork(file, facts);
    const std::chrono::nanoseconds rest = isOnNetwork || !DriveOf(file).HasOwners ? Rest : RestOfOthers;
    const auto firstRest = [&](const TFileStamp& now) {
        if (Written().Has(now))
            return std::chrono::nanoseconds(0);
        const std::chrono::nanoseconds left = LeftToRest(now, folder, rest);
        return left.count() == 0 && IEMayBeIncomplete(facts) && IsOpenOnShare(file, folder) ? rest : left;
    };
    TFileStamp before;
    QDeadlineTimer rests, patience(TWorker::Patience);
    for (;; std::this_thread::sleep_for(Pause)) {
        const std::optional<bool> isOpen = IsOpenToWrite(file, isOnNetwork);
        TFileId id;
        const TFileStamp now = IEStampOfFile(file, &id);
        if (now.Size < 0) // its stick was pulled out
            return true;
        const bool isFirst = before.Size < 0;
        if (now != before)
            rests.setRemainingTime(isFirst && !isOpen && worker ? firstRest(now) : rest);
        if (isOpen ? !*isOpen : !worker || rests.hasExpired()) {
            waits->Forget(now);
            if (look && isFirst)
                *look = { std::exchange(file, -1), id };
            return true;
        }
        if (!worker || worker->Stopped() || waits->AreOver(now))
            return false;
        if (patience.hasExpired()) {
            worker->Report(TWorker::Waits,
                QObject::tr("%1: waiting until another program has finished writing it").arg(QFile::decodeName(name)));
            patience.setRemainingTime(TWorker::Patience);
        }
        before = now;
    }
}

bool IEMayBeIncomplete(const struct stat& file)
{
    constexpr std::chrono::minutes Long(5); // by which clocks of network drives may be wrong
    const std::chrono::seconds age(time(nullptr) - file.st_mtim.tv_sec);
    return file.st_mtim.tv_sec == 0 || std::chrono::abs(age) < Long; // 0: they tell it only once the file is closed
}

void IENoteWritten(const TFileStamp& file)
{
    Written().Add(file);
}
