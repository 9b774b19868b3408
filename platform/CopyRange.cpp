#include "platform/CopyRange.h"

#include <QFileDevice>

#include <algorithm>
#include <unistd.h>

namespace {

constexpr int64_t PieceSize = 1 << 20;

// What the system has copied; less than `size` when the files or their places don't allow it.
int64_t CopyBetweenFiles(QIODevice& from, int64_t position, QIODevice& to, int64_t size)
{
    auto* const source = qobject_cast<QFileDevice*>(&from);
    auto* const target = qobject_cast<QFileDevice*>(&to);
    if (!source || !target || size < PieceSize || source->handle() < 0 || target->handle() < 0 || !source->flush()
        || !target->flush())
        return 0;
    off_t sourcePlace = position, targetPlace = target->pos();
    int64_t done = 0;
    while (done < size) {
        const ssize_t copied =
            copy_file_range(source->handle(), &sourcePlace, target->handle(), &targetPlace, size_t(size - done), 0);
        if (copied <= 0)
            break;
        done += copied;
    }
    return target->seek(targetPlace) ? done : 0;
}

} // namespace

bool IECopyRange(QIODevice& from, int64_t position, QIODevice& to, int64_t size)
{
    int64_t done = CopyBetweenFiles(from, position, to, size);
    if (done < size && !from.seek(position + done))
        return false;
    QByteArray piece;
    for (; done < size; done += piece.size()) {
        piece = from.read(std::min(size - done, PieceSize));
        if (piece.isEmpty() || to.write(piece) != piece.size())
            return false;
    }
    return true;
}
