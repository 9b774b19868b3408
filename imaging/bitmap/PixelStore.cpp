#include "imaging/bitmap/PixelStore.h"

#include "imaging/bitmap/GlobalSettings.h"

#include <QDir>

#include <cstdlib>
#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>
#include <utility>

namespace {

uint8_t* MapTemporaryFile(size_t size)
{
    const QString& chosen = IEGlobalSettings().TemporaryFolder;
    QByteArray path = QFile::encodeName((chosen.isEmpty() ? QDir::tempPath() : chosen) + "/pixels-XXXXXX");
    const int file = mkostemp(path.data(), O_CLOEXEC);
    if (file < 0)
        return nullptr;
    unlink(path.constData());
    void* data = MAP_FAILED;
    // Reserving the blocks turns a full disk into a failure now instead of a crash at the first write.
    if (posix_fallocate(file, 0, off_t(size)) == 0)
        data = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
    close(file);
    return data == MAP_FAILED ? nullptr : static_cast<uint8_t*>(data);
}

} // namespace

bool TIEPixelStore::Allocate(size_t size, TIELocation location)
{
    Free();
    if (size == 0)
        return false;
    const bool mapped = location == ieFile;
    fData = mapped ? MapTemporaryFile(size) : static_cast<uint8_t*>(std::calloc(size, 1));
    if (!fData)
        return false;
    fMapped = mapped;
    fSize = size;
    return true;
}

void TIEPixelStore::Free()
{
    if (fMapped)
        munmap(fData, fSize);
    else
        std::free(fData);
    fData = nullptr;
    fSize = 0;
    fMapped = false;
}

void TIEPixelStore::Swap(TIEPixelStore& other) noexcept
{
    std::swap(fData, other.fData);
    std::swap(fSize, other.fSize);
    std::swap(fMapped, other.fMapped);
}
