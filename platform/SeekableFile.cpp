#include "platform/SeekableFile.h"

#include "platform/Streams.h"

#include <cerrno>

#include <fcntl.h>
#include <unistd.h>

static constexpr char IsCopy[] = "isCopy";

bool IEMakeSeekable(QFile& file)
{
    if (lseek(file.handle(), 0, SEEK_CUR) >= 0 || errno != ESPIPE)
        return true;
    TIETemporaryFileStream copy;
    QByteArray piece(1 << 20, Qt::Uninitialized);
    ssize_t size;
    while ((size = read(file.handle(), piece.data(), size_t(piece.size()))) > 0)
        if (copy.write(piece.constData(), size) != size)
            return false;
    file.setProperty(IsCopy, true);
    return size == 0 && copy.seek(0) && dup3(copy.handle(), file.handle(), O_CLOEXEC) >= 0;
}

TFileStamp IEStampOfOpened(const QFile& file, TFileId* id)
{
    if (!file.property(IsCopy).toBool())
        return IEStampOfFile(file.handle(), id);
    if (id)
        *id = IEIdOfFile(file.fileName());
    return IEStampOfFile(file.fileName());
}
