// The end of a TServingProcess that works: a small program, which answers the requests that arrive.
#pragma once

#include "modules/process/Sockets.h"

#include <algorithm>
#include <cerrno>
#include <cstdint>
#include <cstdio>
#include <new>
#include <poll.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <thread>
#include <unistd.h>

constexpr int ProgramSocket = STDIN_FILENO;

// Beside what the process had at its start. It ends when it asks for more.
inline void LimitMemory(uint64_t bytes)
{
    static const rlim_t atStart = [] {
        long pages = 0;
        if (FILE* const sizes = fopen("/proc/self/statm", "r")) {
            if (fscanf(sizes, "%*d %*d %*d %*d %*d %ld", &pages) != 1) // data and stack
                pages = 0;
            fclose(sizes);
        }
        return rlim_t(pages) * rlim_t(sysconf(_SC_PAGESIZE));
    }();
    rlimit limit = {};
    getrlimit(RLIMIT_DATA, &limit);
    limit.rlim_cur = std::min<rlim_t>(atStart + bytes, limit.rlim_max);
    setrlimit(RLIMIT_DATA, &limit);
}

// Once, at the start. The process ends as soon as the program has gone.
inline void BeginService()
{
    constexpr rlimit NoCore = { 0, 0 };
    setrlimit(RLIMIT_CORE, &NoCore);
    prctl(PR_SET_NAME, program_invocation_short_name); // else it is called as the handle by which it was started
    std::set_new_handler([] { _exit(EndWithoutMemory); });
    std::thread([] {
        pollfd program = { ProgramSocket, 0, 0 }; // tells only of its end
        while (poll(&program, 1, -1) <= 0) { }
        _exit(0);
    }).detach();
}

// Of the processor, until the next call: then the system ends the process.
inline void LimitTime(int seconds)
{
    rusage used = {};
    getrusage(RUSAGE_SELF, &used);
    const rlimit limit = { rlim_t(used.ru_utime.tv_sec + used.ru_stime.tv_sec + seconds), RLIM_INFINITY };
    setrlimit(RLIMIT_CPU, &limit);
}
