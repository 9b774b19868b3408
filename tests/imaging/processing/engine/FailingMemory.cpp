#include "tests/imaging/processing/engine/FailingMemory.h"

#include "imaging/bitmap/PixelStore.h"

#include <atomic>
#include <dlfcn.h>

namespace {

std::atomic<int> Asked = 0, Failing = 0;

} // namespace

int FailImageMemory(int which)
{
    Failing = which;
    return Asked.exchange(0);
}

// Found before that of the library, which does the work.
bool TIEPixelStore::Allocate(size_t size, TIELocation location)
{
    using TAllocate = bool (*)(TIEPixelStore*, size_t, TIELocation);
    static const auto allocate =
        reinterpret_cast<TAllocate>(dlsym(RTLD_NEXT, "_ZN13TIEPixelStore8AllocateEm11TIELocation"));
    if (++Asked != Failing)
        return allocate(this, size, location);
    Free();
    return false;
}
