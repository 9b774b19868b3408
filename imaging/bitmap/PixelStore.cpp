#include "imaging/bitmap/PixelStore.h"

#include "imaging/bitmap/GlobalSettings.h"

#include <algorithm>
#include <cstdlib>
#include <fcntl.h>
#include <sys/mman.h>
#include <sys/statvfs.h>
#include <unistd.h>
#include <utility>

namespace {

// A file system may fill up to its last block before it finds out that a file is too large.
bool HasRoomFor(int file, size_t size)
{
    struct statvfs system = {};
    return fstatvfs(file, &system) != 0 || size / std::max(system.f_frsize, 1ul) < system.f_bavail;
}

uint8_t* MapTemporaryFile(size_t size)
{
    QByteArray path = QFile::encodeName(IEGlobalSettings().TemporaryFolder + "/pixels-XXXXXX");
    const int file = mkostemp(path.data(), O_CLOEXEC);
    if (file < 0)
        return nullptr;
    unlink(path.constData());
    void* data = MAP_FAILED;
    // Reserving the blocks turns a full disk into a failure now instead of a crash at the first write.
    if (HasRoomFor(file, size) && posix_fallocate(file, 0, off_t(size)) == 0)
        data = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
    close(file);
    if (data == MAP_FAILED)
        return nullptr;
    madvise(data, size, MADV_HUGEPAGE); // ten times as fast where the file system has large pages
    return static_cast<uint8_t*>(data);
}

// Large images cost more in page faults than in pixels, unless the pages are large as well.
constexpr size_t LargePage = size_t(2) << 20;
constexpr size_t LargePagesFrom = LargePage;

size_t WholeLargePages(size_t size)
{
    return (size + LargePage - 1) / LargePage * LargePage;
}

uint8_t* MapLargePages(size_t size)
{
    const size_t used = WholeLargePages(size);
    const size_t reserved = used + LargePage;
    if (used < size || reserved < used)
        return nullptr;
    void* data = mmap(nullptr, reserved, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (data == MAP_FAILED)
        return nullptr;
    // Cuts off what lies before the first border of a large page, and what is left over behind.
    auto* begin = static_cast<uint8_t*>(data);
    const size_t before = WholeLargePages(reinterpret_cast<uintptr_t>(begin)) - reinterpret_cast<uintptr_t>(begin);
    if (before > 0)
        munmap(begin, before);
    if (before < LargePage)
        munmap(begin + before + used, LargePage - before);
    madvise(begin + before, used, MADV_HUGEPAGE);
    return begin + before;
}

} // namespace

bool TIEPixelStore::Allocate(size_t size, TIELocation location)
{
    Free();
    if (size == 0)
        return false;
    const bool inFile = location == ieFile;
    const bool large = size >= LargePagesFrom;
    fData = inFile ? MapTemporaryFile(size) : large ? MapLargePages(size) : static_cast<uint8_t*>(std::calloc(size, 1));
    if (!fData)
        return false;
    fMapped = inFile || large;
    fLocation = inFile ? ieFile : ieMemory;
    fSize = size;
    return true;
}

void TIEPixelStore::Free()
{
    if (fMapped)
        munmap(fData, fLocation == ieFile ? fSize : WholeLargePages(fSize));
    else
        std::free(fData);
    fData = nullptr;
    fSize = 0;
    fMapped = false;
    fLocation = ieMemory;
}

void TIEPixelStore::Swap(TIEPixelStore& other) noexcept
{
    std::swap(fData, other.fData);
    std::swap(fSize, other.fSize);
    std::swap(fMapped, other.fMapped);
    std::swap(fLocation, other.fLocation);
}
