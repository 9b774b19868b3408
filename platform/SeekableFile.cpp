#include "platform/SeekableFile.h"

#include "platform/Streams.h"

#include <QVariant>

#include <cerrno>

#include <fcntl.h>
#include <unistd.h>

namespace {

constexpr char Original[] = "original";

struct TOriginal
{
    TFileStamp Stamp;
    TFileId Id;
};

} // namespace

bool IEMakeSeekable(QFile& file)
{
    if (lseek(file.handle(), 0, SEEK_CUR) >= 0 || errno != ESPIPE)
        return true;
    TOriginal original; // noted now, since another file may have its name when all is read
    original.Stamp = IEStampOfFile(file.handle(), &original.Id);
    file.setProperty(Original, QVariant::fromValue(original));
    TIETemporaryFileStream copy;
    QByteArray piece(1 << 20, Qt::Uninitialized);
    ssize_t size;
    while ((size = read(file.handle(), piece.data(), size_t(piece.size()))) > 0)
        if (copy.write(piece.constData(), size) != size)
            return false;
    const bool isWhole = size == 0 && copy.size() == original.Stamp.Size; // a broken connection looks like the end
    return isWhole && copy.seek(0) && dup3(copy.handle(), file.handle(), O_CLOEXEC) >= 0;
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
