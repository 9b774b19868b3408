// A process of its own for a library that can't be stopped, or that damaged files crash. It can be ended at any moment.
#pragma once

#include "modules/process/Sockets.h"

#include <QFile>
#include <QFileInfo>

#include <csignal>
#include <fcntl.h>
#include <functional>
#include <poll.h>
#include <spawn.h>
#include <sys/time.h>
#include <sys/wait.h>
#include <unistd.h>

inline QByteArray PathForOthers(int file) // which is open here, whatever has become of its name
{
    return "/proc/" + QByteArray::number(getpid()) + "/fd/" + QByteArray::number(file);
}

// Its program, which lies with the modules. It is opened when its module is loaded, and so stays of the same version
// when the suite is updated meanwhile.
class TServingProgram
{
public:
    explicit TServingProgram(const char* name)
        : Name(name)
    {
        const QString folder = QFileInfo(QFile::symLinkTarget("/proc/self/exe")).absolutePath();
        fFile = open(QFile::encodeName(QString("%1/modules/%2").arg(folder, name)).constData(), O_PATH | O_CLOEXEC);
    }

    const char* const Name;
    QByteArray Path() const { return PathForOthers(fFile); }

private:
    int fFile;
};

enum TServiceEnd : uint8_t { OtherEnd, TookTooLong, TookTooMuchMemory };

class TServingProcess
{
public:
    // Where it can't be started, it fails as one that has ended does.
    explicit TServingProcess(const TServingProgram& program, const QByteArray& argument = {})
    {
        int sockets[2];
        if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, sockets) != 0)
            return;
        fSocket = sockets[0];
        constexpr timeval LongestSilence = { 60, 0 }; // of a process that hangs and uses no time
        setsockopt(fSocket, SOL_SOCKET, SO_RCVTIMEO, &LongestSilence, sizeof LongestSilence);

        QByteArray name = program.Name, further = argument;
        char* const arguments[] = { name.data(), further.data(), nullptr };
        posix_spawn_file_actions_t files;
        posix_spawn_file_actions_init(&files);
        posix_spawn_file_actions_adddup2(&files, sockets[1], STDIN_FILENO);
        posix_spawn_file_actions_addclosefrom_np(&files, STDERR_FILENO + 1); // the program's lock, screen and pipes
        posix_spawnattr_t start;
        posix_spawnattr_init(&start);
        sigset_t signals;
        sigfillset(&signals);
        posix_spawnattr_setsigdefault(&start, &signals);
        sigemptyset(&signals);
        posix_spawnattr_setsigmask(&start, &signals);
        posix_spawnattr_setflags(&start, POSIX_SPAWN_SETSIGDEF | POSIX_SPAWN_SETSIGMASK);
        if (posix_spawn(&fProcess, program.Path().constData(), &files, &start, arguments, environ) != 0)
            fProcess = -1;
        posix_spawnattr_destroy(&start);
        posix_spawn_file_actions_destroy(&files);
        close(sockets[1]);
    }
    ~TServingProcess()
    {
        End();
        if (fSocket >= 0)
            close(fSocket);
    }
    TServingProcess(const TServingProcess&) = delete;
    TServingProcess& operator=(const TServingProcess&) = delete;

    int Socket() const { return fSocket; }
    bool IsQuiet() const // else it has ended, or says what nobody asked for
    {
        pollfd answer = { fSocket, POLLIN, 0 };
        return poll(&answer, 1, 0) == 0;
    }
    // Until something arrives, also its end. False when `goOn` says so, which is asked from time to time.
    bool Wait(const std::function<bool()>& goOn) const
    {
        constexpr int AskAgain = 50; // milliseconds
        pollfd answer = { fSocket, POLLIN, 0 };
        while (poll(&answer, 1, AskAgain) <= 0)
            if (!goOn())
                return false;
        return true;
    }

    // Whatever it is doing. Answers why it had ended before.
    TServiceEnd End()
    {
        int how = 0;
        if (fProcess > 0) {
            kill(fProcess, SIGKILL);
            waitpid(fProcess, &how, 0);
        }
        fProcess = -1;
        if (WIFSIGNALED(how) && WTERMSIG(how) == SIGXCPU)
            return TookTooLong;
        return WIFEXITED(how) && WEXITSTATUS(how) == EndWithoutMemory ? TookTooMuchMemory : OtherEnd;
    }

private:
    int fSocket = -1;
    pid_t fProcess = -1;
};
