#pragma once

#include <QScopeGuard>

#include <fstream>
#include <sys/resource.h>
#include <unistd.h>

// While the result lives, the process can map only so much more.
inline auto LimitMemory(size_t more)
{
    rlimit old;
    getrlimit(RLIMIT_AS, &old);
    size_t pages = 0;
    std::ifstream("/proc/self/statm") >> pages;
    const rlimit tight = { pages * size_t(getpagesize()) + more, old.rlim_max };
    setrlimit(RLIMIT_AS, &tight);
    return qScopeGuard([old] { setrlimit(RLIMIT_AS, &old); });
}
