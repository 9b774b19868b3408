#include "imaging/io/multiframe/PrivateCopy.h"

#include "imaging/bitmap/GlobalSettings.h"
#include "platform/CopyRange.h"
#include "platform/Streams.h"

#include <QFileInfo>

#include <fcntl.h>

namespace {

// Without a name. The folder of the original is best: only there can they share data.
std::shared_ptr<QFile> NamelessFile(const QString& folder)
{
    const int file = ::open(QFile::encodeName(folder).constData(), O_TMPFILE | O_RDWR | O_CLOEXEC, 0600);
    auto made = std::make_shared<QFile>();
    if (file >= 0 && made->open(file, QIODevice::ReadWrite, QFile::AutoCloseHandle))
        return made;
    return std::make_shared<TIETemporaryFileStream>(IEGlobalSettings().TemporaryFolder);
}

} // namespace

QString IEPathOfOpenFile(const QFile& file)
{
    return QStringLiteral("/proc/self/fd/%1").arg(file.handle());
}

TIEPrivateCopy::TIEPrivateCopy(const QFile& original)
    : fOriginal(IEPathOfOpenFile(original))
{
    constexpr qint64 Quick = 64 << 20;
    if (!fOriginal.open(QIODevice::ReadOnly))
        return;
    fFile = std::async(
        std::launch::async, [this, folder = QFileInfo(original.fileName()).absolutePath()] { return Make(folder); });
    if (fOriginal.size() < Quick)
        fFile.wait();
}

std::shared_ptr<QFile> TIEPrivateCopy::File() const
{
    const auto file = fFile;
    const bool isMade = file.valid() && file.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
    return isMade ? file.get() : nullptr;
}

std::shared_ptr<QFile> TIEPrivateCopy::Make(const QString& folder) const
{
    constexpr qint64 Piece = 64 << 20;
    QFile source(IEPathOfOpenFile(fOriginal));
    const std::shared_ptr<QFile> copy = NamelessFile(folder);
    if (!source.open(QIODevice::ReadOnly) || !copy->isOpen())
        return nullptr;
    const auto state = [&source] { return std::pair(source.size(), source.fileTime(QFile::FileModificationTime)); };
    const auto before = state();
    for (qint64 done = 0; done < before.first; done += Piece)
        if (fClosing || !IECopyRange(source, done, *copy, std::min(Piece, before.first - done)))
            return nullptr;
    return copy->flush() && state() == before ? copy : nullptr;
}
