#include "imaging/codecs/jxr/IsolatedWork.h"

#include <csignal>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

constexpr unsigned GreatestSeconds = 120;

[[noreturn]] void RunAsCopy(const std::function<bool()>& work, pid_t original)
{
    // It must not outlive the program, nor hold its locks and sockets.
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    if (getppid() != original)
        _exit(EXIT_FAILURE);
    closefrom(STDERR_FILENO + 1);
    for (const int crash : { SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT, SIGALRM, SIGTERM })
        std::signal(crash, SIG_DFL); // the program's own handlers would speak for it
    const rlimit noDump = {};
    setrlimit(RLIMIT_CORE, &noDump);
    alarm(GreatestSeconds);
    _exit(work() ? EXIT_SUCCESS : EXIT_FAILURE);
}

} // namespace

TSharedMemory::TSharedMemory(size_t size)
    : fSize(size)
{
    void* memory = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
    fData = memory == MAP_FAILED ? nullptr : static_cast<uint8_t*>(memory);
}

TSharedMemory::~TSharedMemory()
{
    if (fData)
        munmap(fData, fSize);
}

bool IERunIsolated(const std::function<bool()>& work, const TProgressRec& progress)
{
    const pid_t original = getpid();
    const pid_t copy = fork();
    if (copy == 0)
        RunAsCopy(work, original);
    if (copy < 0)
        return progress.AbortNoMemory();
    constexpr useconds_t Pause = 1000;
    int status = 0;
    pid_t ended = 0;
    while ((ended = waitpid(copy, &status, WNOHANG)) == 0 || (ended < 0 && errno == EINTR)) {
        if (progress.Aborted())
            kill(copy, SIGKILL);
        usleep(Pause);
    }
    return ended == copy && WIFEXITED(status) && WEXITSTATUS(status) == EXIT_SUCCESS;
}
