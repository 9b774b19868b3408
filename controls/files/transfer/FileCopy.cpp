#include "controls/files/transfer/FileCopy.h"

#include "controls/files/transfer/Place.h"
#include "platform/Drives.h"
#include "platform/FileAttributes.h"
#include "platform/OpenFolder.h"
#include "platform/SeekableFile.h"

#include <cerrno>
#include <memory>
#include <utility>

#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

static void CopyTimes(const struct stat& source, int to)
{
    const timespec times[] = { source.st_atim, source.st_mtim };
    futimens(to, times);
}

// Also what was read-only can be written to. The system takes from it what new files don't get here.
mode_t ModeOfNew(int from, const struct stat& source, TFactsKept kept)
{
    const bool isFolder = S_ISDIR(source.st_mode);
    if (!DriveOf(from).HasOwners) // nobody has meant its rights
        return isFolder ? 0777 : 0666;
    return (isFolder ? 0700 : 0600) | (kept == AllFacts ? 0 : source.st_mode & 0777);
}

void CopyFacts(int from, const struct stat& source, int to, TFactsKept kept)
{
    IECopyAttributes(from, to);
    if (kept == AllFacts && DriveOf(from).HasOwners)
        IECopyAccess(from, source, to);
    CopyTimes(source, to);
}

TFileCopy::TFileCopy(const struct stat& source, TFactsKept kept)
    : fSource(source)
    , fKept(kept)
{ }

TFileCopy::~TFileCopy()
{
    if (fFile >= 0)
        close(fFile);
}

int TFileCopy::TakeContent(int from, const TOpenFolder& folder, const std::function<bool(qint64 bytes)>& advance)
{
    constexpr size_t PartSize = size_t(4) << 20;
    fFile = fPart.Create(folder, ModeOfNew(from, fSource, fKept));
    if (fFile < 0)
        return errno;
    if (fKept == FactsInGroup)
        IEShareWithGroup(fSource, folder.Handle(), fFile);
    const auto put = [&](const char* piece, qint64 size) {
        for (qint64 written = 0; written < size;) {
            const ssize_t part = write(fFile, piece + written, size_t(size - written));
            if (part < 0)
                return errno;
            written += part;
        }
        return advance(size) ? 0 : ECANCELED;
    };
    if (IEIsReadOnce(from))
        return IEReadOnce(from, put);
    for (ssize_t size; (size = copy_file_range(from, nullptr, fFile, nullptr, PartSize, 0)) > 0;)
        if (!advance(size))
            return ECANCELED;
    // Some systems and drives can't do that, or not to the end, and may say nothing of it.
    const auto buffer = std::make_unique_for_overwrite<char[]>(PartSize); // memory that isn't touched costs nothing
    for (;;) {
        const ssize_t size = read(from, buffer.get(), PartSize);
        fIsUnread = size < 0;
        if (size <= 0)
            return size == 0 ? 0 : errno;
        if (const int error = put(buffer.get(), size))
            return error;
    }
}

int TFileCopy::Appear(int from, TPlace& to, const struct stat* replaced)
{
    struct stat made;
    if (fstat(fFile, &made) != 0 || made.st_size < fSource.st_size)
        return EIO;
    flock(fFile, LOCK_EX | LOCK_NB); // with its old time it isn't a leftover yet
    CopyFacts(from, fSource, fFile, fKept);
    if (fKept == AllFacts && fsync(fFile) != 0)
        return errno;
    if (const int error = fPart.CheckArrived(fFile, made.st_size); error != 0)
        return error;
    if (const int error = replaced ? fPart.PrepareToReplace(fFile) : 0; error != 0)
        return error;
    if (fPart.EndsClosed(fFile))
        close(std::exchange(fFile, -1));
    const int error = to.Fill(replaced, [&](bool replace) {
        return replace ? fPart.Replace(to.Name(), to.ByAnyName()) : fPart.TakeName(fFile, to.Name());
    });
    if (error == 0)
        CopyTimes(fSource, fFile); // a file server may end the writing only now, and note that time
    return error;
}
