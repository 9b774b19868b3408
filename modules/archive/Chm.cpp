#include "modules/archive/Chm.h"

#include <QFileDevice>
#include <QTemporaryFile>

#include <algorithm>
#include <array>
#include <chm_lib.h>
#include <csignal>
#include <mutex>
#include <sys/resource.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

// The library trusts what a file says, and crashes or runs for ever over damaged ones. So it works in a process of its
// own, which answers requests.
namespace {

enum TRequest : char { NextEntry, ReadEntry };

constexpr int64_t Damaged = -1, End = 0; // as a count of bytes
constexpr size_t BlockSize = 65536;

bool SendAll(int socket, const void* data, size_t size)
{
    for (auto* from = static_cast<const char*>(data); size > 0;) {
        const ssize_t count = send(socket, from, size, MSG_NOSIGNAL);
        if (count <= 0)
            return false;
        from += count;
        size -= size_t(count);
    }
    return true;
}

bool ReceiveAll(int socket, void* data, size_t size)
{
    return size == 0 || recv(socket, data, size, MSG_WAITALL) == ssize_t(size);
}

// Of this process, until the next call: then the system ends it.
void LimitTime()
{
    constexpr rlim_t MostSeconds = 3;
    rusage used = {};
    getrusage(RUSAGE_SELF, &used);
    const rlimit limit = { rlim_t(used.ru_utime.tv_sec + used.ru_stime.tv_sec) + MostSeconds, RLIM_INFINITY };
    setrlimit(RLIMIT_CPU, &limit);
}

// In the process that was forked from one with many threads: of the program it uses nothing but the C library.
class TServer
{
public:
    TServer(int socket, int file)
        : fSocket(socket)
    {
        char path[32];
        snprintf(path, sizeof path, "/proc/self/fd/%d", file); // it is open, whatever has become of its name
        fChm = chm_open(path);
        fIsSound = fChm && chm_enumerate(fChm, CHM_ENUMERATE_NORMAL | CHM_ENUMERATE_FILES, Add, this);
    }

    void Run()
    {
        for (TRequest request; ReceiveAll(fSocket, &request, 1);) {
            LimitTime();
            if (!(request == NextEntry ? AnswerNext() : AnswerRead()))
                return;
        }
    }

private:
    static int Add(chmFile*, chmUnitInfo* unit, void* server)
    {
        auto& entries = static_cast<TServer*>(server)->fEntries;
        constexpr size_t MostEntries = 100'000;
        if (unit->length > 0)
            entries.push_back(*unit);
        return entries.size() < MostEntries ? CHM_ENUMERATOR_CONTINUE : CHM_ENUMERATOR_FAILURE;
    }

    bool AnswerNext()
    {
        fPosition = 0;
        if (!fIsSound || fNext == fEntries.size())
            return SendAll(fSocket, fIsSound ? &End : &Damaged, sizeof End);
        const chmUnitInfo& entry = fEntries[fNext++];
        const auto length = int64_t(strlen(entry.path));
        return SendAll(fSocket, &length, sizeof length) && SendAll(fSocket, &entry.length, sizeof entry.length)
            && SendAll(fSocket, entry.path, size_t(length));
    }

    bool AnswerRead()
    {
        chmUnitInfo& entry = fEntries[fNext - 1];
        const auto left = int64_t(entry.length - fPosition);
        int64_t count = std::min<int64_t>(left, BlockSize);
        if (count > 0 && (count = chm_retrieve_object(fChm, &entry, fBlock, fPosition, count)) <= 0)
            count = Damaged;
        fPosition += uint64_t(std::max(count, End));
        return SendAll(fSocket, &count, sizeof count) && SendAll(fSocket, fBlock, size_t(std::max(count, End)));
    }

    const int fSocket;
    chmFile* fChm = nullptr;
    bool fIsSound = false;
    std::vector<chmUnitInfo> fEntries;
    size_t fNext = 0;
    uint64_t fPosition = 0;
    unsigned char fBlock[BlockSize];
};

// What the program has open (its lock, its screen, pipes to others) would otherwise stay open for as long as this
// process runs.
void CloseAllBut(std::array<int, 2> kept)
{
    std::ranges::sort(kept);
    unsigned first = STDERR_FILENO + 1;
    for (const int descriptor : kept) {
        if (unsigned(descriptor) > first)
            close_range(first, unsigned(descriptor) - 1, 0);
        first = std::max(first, unsigned(descriptor) + 1);
    }
    close_range(first, ~0u, 0);
}

[[noreturn]] void Serve(int socket, int file)
{
    constexpr rlimit NoCore = { 0, 0 };
    CloseAllBut({ socket, file });
    LimitTime();
    setrlimit(RLIMIT_CORE, &NoCore);
    for (const int fault : { SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT }) // which the program may report
        signal(fault, SIG_DFL);
    TServer(socket, file).Run();
    _exit(0);
}

class TChmWalk : public TIEArchiveWalk
{
public:
    explicit TChmWalk(QIODevice& stream)
    {
        const int file = FileOf(stream);
        static std::mutex mutex; // no other process may hold an end of the sockets
        const std::lock_guard lock(mutex);
        int sockets[2];
        if (file < 0 || socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, sockets) != 0)
            return;
        fProcess = fork();
        if (fProcess == 0)
            Serve(sockets[1], file);
        close(sockets[1]);
        fSocket = sockets[0];
        constexpr timeval LongestSilence = { 60, 0 }; // of a process that hangs and uses no time
        setsockopt(fSocket, SOL_SOCKET, SO_RCVTIMEO, &LongestSilence, sizeof LongestSilence);
    }

    ~TChmWalk() override
    {
        if (fProcess > 0) {
            kill(fProcess, SIGKILL);
            waitpid(fProcess, nullptr, 0);
        }
        if (fSocket >= 0)
            close(fSocket);
    }

    std::optional<THeader> Next() override
    {
        const int64_t length = Ask(NextEntry);
        uint64_t size = 0;
        fIsDamaged = fIsDamaged || length > CHM_MAX_PATHLEN;
        if (fIsDamaged || length == End)
            return {};
        QByteArray path(length, Qt::Uninitialized);
        fIsDamaged = !ReceiveAll(fSocket, &size, sizeof size) || !ReceiveAll(fSocket, path.data(), size_t(length));
        fUnread.clear();
        return THeader { path.mid(1), File, qint64(size), {}, {} }; // without the first "/"
    }

    qint64 Read(char* data, qint64 size) override
    {
        if (fUnread.isEmpty()) {
            const int64_t count = Ask(ReadEntry);
            fIsDamaged = fIsDamaged || count > int64_t(BlockSize);
            if (fIsDamaged || count == End)
                return fIsDamaged ? Damaged : End;
            fUnread.resize(count);
            fIsDamaged = !ReceiveAll(fSocket, fUnread.data(), size_t(count));
        }
        const qint64 count = std::min<qint64>(size, fUnread.size());
        std::copy_n(fUnread.constData(), count, data);
        fUnread.remove(0, count);
        return fIsDamaged ? Damaged : count;
    }

    QString Error() const override { return fIsDamaged ? QStringLiteral("it is damaged") : QString(); }

private:
    int FileOf(QIODevice& stream)
    {
        if (auto* file = qobject_cast<QFileDevice*>(&stream); file && file->handle() >= 0)
            return file->handle();
        bool isCopied = fCopy.open() && stream.seek(0);
        while (isCopied && !stream.atEnd()) {
            const QByteArray block = stream.read(BlockSize);
            isCopied = !block.isEmpty() && fCopy.write(block) == block.size();
        }
        return isCopied && fCopy.flush() ? fCopy.handle() : -1;
    }

    int64_t Ask(TRequest request)
    {
        int64_t count = Damaged;
        if (!fIsDamaged && SendAll(fSocket, &request, 1) && !ReceiveAll(fSocket, &count, sizeof count))
            count = Damaged;
        fIsDamaged = count <= Damaged;
        return count;
    }

    QTemporaryFile fCopy;
    pid_t fProcess = -1;
    int fSocket = -1;
    bool fIsDamaged = false;
    QByteArray fUnread; // of the present entry
};

} // namespace

bool IsChm(QIODevice& stream)
{
    return stream.peek(4) == "ITSF";
}

std::unique_ptr<TIEArchiveWalk> WalkThroughChm(QIODevice& stream)
{
    return std::make_unique<TChmWalk>(stream);
}
