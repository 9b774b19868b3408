#include "modules/archive/Chm.h"

#include "modules/archive/ChmRequests.h"
#include "modules/process/ServingProcess.h"

#include <QTemporaryFile>

#include <algorithm>

namespace {

const TServingProgram ChmProgram("chm");

// The library trusts what a file says, and crashes or runs for ever over damaged ones.
class TChmWalk : public TIEArchiveWalk
{
public:
    explicit TChmWalk(QIODevice& stream)
    {
        if (const int file = FileOf(stream); file >= 0)
            fProcess.emplace(ChmProgram, PathForOthers(file));
        fIsDamaged = !fProcess;
    }

    std::optional<THeader> Next() override
    {
        const int64_t length = Ask(NextEntry);
        uint64_t size = 0;
        fIsDamaged = fIsDamaged || length > LongestPath;
        if (fIsDamaged || length == End)
            return {};
        QByteArray path(length, Qt::Uninitialized);
        fIsDamaged = !ReceiveAll(fProcess->Socket(), &size, sizeof size)
            || !ReceiveAll(fProcess->Socket(), path.data(), size_t(length));
        fUnread.clear();
        return THeader { path.mid(1), File, qint64(size), {}, {} }; // without the first "/"
    }

    qint64 Read(char* data, qint64 size) override
    {
        if (fUnread.isEmpty()) {
            const int64_t count = Ask(ReadEntry);
            fIsDamaged = fIsDamaged || count > int64_t(BlockSize);
            if (fIsDamaged || count == End)
                return fIsDamaged ? Damaged : End;
            fUnread.resize(count);
            fIsDamaged = !ReceiveAll(fProcess->Socket(), fUnread.data(), size_t(count));
        }
        const qint64 count = std::min<qint64>(size, fUnread.size());
        std::copy_n(fUnread.constData(), count, data);
        fUnread.remove(0, count);
        return fIsDamaged ? Damaged : count;
    }

    QString Error() const override { return fIsDamaged ? QStringLiteral("it is damaged") : QString(); }

private:
    int FileOf(QIODevice& stream)
    {
        if (auto* file = qobject_cast<QFileDevice*>(&stream); file && file->handle() >= 0)
            return file->handle();
        bool isCopied = fCopy.open() && stream.seek(0);
        while (isCopied && !stream.atEnd()) {
            const QByteArray block = stream.read(BlockSize);
            isCopied = !block.isEmpty() && fCopy.write(block) == block.size();
        }
        return isCopied && fCopy.flush() ? fCopy.handle() : -1;
    }

    int64_t Ask(TRequest request)
    {
        int64_t count = Damaged;
        if (!fIsDamaged && SendAll(fProcess->Socket(), &request, 1)
            && !ReceiveAll(fProcess->Socket(), &count, sizeof count))
            count = Damaged;
        fIsDamaged = count <= Damaged;
        return count;
    }

    QTemporaryFile fCopy;
    std::optional<TServingProcess> fProcess;
    bool fIsDamaged = false;
    QByteArray fUnread; // of the present entry
};

} // namespace

bool IsChm(QIODevice& stream)
{
    return stream.peek(4) == "ITSF";
}

std::unique_ptr<TIEArchiveWalk> WalkThroughChm(QIODevice& stream)
{
    return std::make_unique<TChmWalk>(stream);
}
