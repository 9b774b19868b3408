#include "tests/platform/VolumeType.h"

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
