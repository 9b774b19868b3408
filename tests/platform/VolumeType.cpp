#include "tests/platform/VolumeType.h"

#include <dlfcn.h>
#include <poll.h>
#include <sys/syscall.h>
#include <sys/vfs.h>
#include <unistd.h>

unsigned VolumeType = 0;

extern "C" int fstatfs(int file, struct statfs* facts) noexcept
{
    const int result = int(syscall(SYS_fstatfs, file, facts));
    if (VolumeType != 0)
        facts->f_type = VolumeType;
    return result;
}

// What a volume has told counts until the mounts change: here they always have.
extern "C" int poll(struct pollfd* files, nfds_t count, int milliseconds)
{
    static const auto wait = reinterpret_cast<decltype(&poll)>(dlsym(RTLD_NEXT, "poll"));
    return count == 1 && files->events == POLLPRI ? 1 : wait(files, count, milliseconds);
}
