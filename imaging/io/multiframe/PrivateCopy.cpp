#include "imaging/io/multiframe/PrivateCopy.h"

#include "imaging/bitmap/GlobalSettings.h"
#include "platform/CopyRange.h"
#include "platform/Streams.h"

#include <QFileInfo>
#include <QStorageInfo>

#include <csignal>

#include <fcntl.h>

namespace {

// What the user is going to save needs the room more.
bool HasRoom(const QString& folder, qint64 size)
{
    return QStorageInfo(folder).bytesAvailable() / 4 > size;
}

// Without a name, and beside the original if possible: only there can they share data.
std::shared_ptr<QFile> NamelessFile(const QString& folder, qint64 size)
{
    const int file = HasRoom(folder, size)
        ? ::open(QFile::encodeName(folder).constData(), O_TMPFILE | O_RDWR | O_CLOEXEC, 0600)
        : -1;
    auto made = std::make_shared<QFile>();
    if (file >= 0 && made->open(file, QIODevice::ReadWrite, QFile::AutoCloseHandle))
        return made;
    const QString& elsewhere = IEGlobalSettings().TemporaryFolder;
    return HasRoom(elsewhere, size) ? std::make_shared<TIETemporaryFileStream>(elsewhere) : nullptr;
}

// While it is held, programs that open the file for writing wait. Not every file system knows it; then they don't.
bool SetLease(const QFile& file, int kind)
{
    ::fcntl(file.handle(), F_SETSIG, SIGURG); // tells of the first that waits; by default it is ignored
    return ::fcntl(file.handle(), F_SETLEASE, kind) == 0;
}

} // namespace

QString IEPathOfOpenFile(const QFile& file)
{
    return QStringLiteral("/proc/self/fd/%1").arg(file.handle());
}

TIEFileState IEStateOfOpenFile(const QFile& file)
{
    const QFileInfo now(IEPathOfOpenFile(file));
    return { now.size(), now.lastModified() };
}

TIEPrivateCopy::TIEPrivateCopy(const QFile& original)
    : fOriginal(IEPathOfOpenFile(original))
{
    constexpr qint64 Quick = 64 << 20;
    if (!fOriginal.open(QIODevice::ReadOnly))
        return;
    const bool isLeased = SetLease(fOriginal, F_RDLCK);
    fFile = std::async(std::launch::async, [this, isLeased, folder = QFileInfo(original.fileName()).absolutePath()] {
        const std::shared_ptr<QFile> made = Make(folder);
        if (isLeased)
            SetLease(fOriginal, F_UNLCK);
        return made;
    });
    if (fOriginal.size() < Quick)
        fFile.wait();
}

std::shared_ptr<QFile> TIEPrivateCopy::File(bool waits) const
{
    const auto file = fFile;
    const bool isMade = file.valid() && (waits || file.wait_for(std::chrono::seconds(0)) == std::future_status::ready);
    return isMade ? file.get() : nullptr;
}

std::shared_ptr<QFile> TIEPrivateCopy::Make(const QString& folder) const
{
    constexpr qint64 Piece = 64 << 20;
    QFile source(IEPathOfOpenFile(fOriginal));
    const std::shared_ptr<QFile> copy = NamelessFile(folder, fOriginal.size());
    if (!copy || !copy->isOpen() || !source.open(QIODevice::ReadOnly))
        return nullptr;
    const TIEFileState before = IEStateOfOpenFile(source);
    for (qint64 done = 0; done < before.Size; done += Piece)
        if (fClosing || !IECopyRange(source, done, *copy, std::min(Piece, before.Size - done)))
            return nullptr;
    return copy->flush() && IEStateOfOpenFile(source) == before ? copy : nullptr;
}
