#include "platform/SeekableFile.h"

#include "platform/OpenFolder.h"
#include "platform/Streams.h"

#include <QDeadlineTimer>
#include <QVariant>

#include <cerrno>
#include <deque>
#include <mutex>

#include <fcntl.h>
#include <unistd.h>

namespace {

constexpr char Original[] = "original";

thread_local bool OnlyLooks = false;

struct TOriginal
{
    TFileStamp Stamp;
    TFileId Id;
};

// A photo is read several times while somebody steps past it. Such drives may tell of a change only after a while, so
// no copy serves for long.
class TRecentCopies
{
public:
    bool Give(const TFileStamp& stamp, const QFile& file)
    {
        const std::lock_guard lock(fLock);
        std::erase_if(fCopies, [](const TCopy& copy) { return copy.End.hasExpired(); });
        const auto copy = std::ranges::find(fCopies, stamp, &TCopy::Stamp);
        if (copy == fCopies.end())
            return false;
        QFile again(PathOfHandle(copy->File->handle())); // which is read from a place of its own
        return again.open(QIODevice::ReadOnly) && dup3(again.handle(), file.handle(), O_CLOEXEC) >= 0;
    }

    void Keep(const TFileStamp& stamp, int handle)
    {
        constexpr size_t Most = 4; // the photo that is seen, its neighbours, and one more
        constexpr qint64 Largest = 64 << 20;
        auto file = std::make_unique<QFile>();
        if (stamp.Size > Largest || !file->open(dup(handle), QIODevice::ReadOnly, QFileDevice::AutoCloseHandle))
            return;
        const std::lock_guard lock(fLock);
        fCopies.push_front({ stamp, std::move(file) });
        if (fCopies.size() > Most)
            fCopies.pop_back();
    }

private:
    struct TCopy
    {
        TFileStamp Stamp;
        std::unique_ptr<QFile> File;
        QDeadlineTimer End { 30'000 };
    };

    std::mutex fLock;
    std::deque<TCopy> fCopies; // the newest first
};

} // namespace

bool IEIsReadOnce(int file)
{
    return lseek(file, 0, SEEK_CUR) < 0 && errno == ESPIPE;
}

int IEReadOnce(int file, const std::function<int(const char* piece, qint64 size)>& take)
{
    struct alignas(4096) TPiece // as direct reading asks on some disks
    {
        char Bytes[64 << 10];
    };
    const auto piece = std::make_unique_for_overwrite<TPiece>();
    // Else the system cuts a longer one off where the old one ended.
    fcntl(file, F_SETFL, fcntl(file, F_GETFL) | O_DIRECT);
    qint64 left = IEStampOfFile(file).Size;
    ssize_t size;
    while ((size = read(file, piece->Bytes, sizeof piece->Bytes)) > 0) {
        left -= size;
        if (const int error = take(piece->Bytes, size))
            return error;
    }
    return size < 0 ? errno : left == 0 ? 0 : ESTALE;
}

bool IEMakeSeekable(QFile& file)
{
    static auto* const recent = new TRecentCopies; // never deleted, since threads may read to the very end
    if (!IEIsReadOnce(file.handle()))
        return true;
    TOriginal original; // noted now, since another file may have its name when all is read
    original.Stamp = IEStampOfFile(file.handle(), &original.Id);
    file.setProperty(Original, QVariant::fromValue(original));
    if (OnlyLooks && recent->Give(original.Stamp, file))
        return true;
    TIETemporaryFileStream copy;
    const int error = IEReadOnce(
        file.handle(), [&](const char* piece, qint64 size) { return copy.write(piece, size) == size ? 0 : EIO; });
    if (error || !copy.seek(0) || dup3(copy.handle(), file.handle(), O_CLOEXEC) < 0)
        return false;
    recent->Keep(original.Stamp, copy.handle());
    return true;
}

TIEOnlyLooking::TIEOnlyLooking()
{
    OnlyLooks = true;
}

TIEOnlyLooking::~TIEOnlyLooking()
{
    OnlyLooks = false;
}

TFileStamp IEStampOfOpened(const QFile& file, TFileId* id)
{
    const QVariant copied = file.property(Original);
    if (!copied.isValid())
        return IEStampOfFile(file.handle(), id);
    const auto original = copied.value<TOriginal>();
    if (id)
        *id = original.Id;
    return original.Stamp;
}
