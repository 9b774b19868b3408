#include "imaging/io/streams/Rewrite.h"

#include "imaging/io/streams/StreamHelpers.h"
#include "platform/SafeFile.h"

#include <QFile>

namespace {

bool CopyRest(QIODevice& from, QIODevice& to, const TProgressRec& progress)
{
    constexpr qint64 PieceSize = 1 << 20;
    for (QByteArray piece = from.read(PieceSize); !piece.isEmpty(); piece = from.read(PieceSize))
        if (!IECheckedWrite(to, piece.constData(), piece.size(), progress))
            return false;
    return true;
}

} // namespace

bool IERewriteFile(const QString& fileName, const TProgressRec& progress, const TIERewriter& rewrite)
{
    QFile input;
    TSafeFile output(fileName);
    if (!output.Open() || !output.ReadOld(input))
        return progress.Abort(output.Error());
    if (rewrite(input, output.Device()) && !progress.Aborted())
        return output.Commit() || progress.Abort(output.Error());
    if (progress.Failure && !output.Error().isEmpty()) // a full disk, whatever the rewriter made of it
        *progress.Failure = { iefkOther, output.Error() };
    return false;
}

bool IERewriteStream(QIODevice& stream, const TProgressRec& progress, const TIERewriter& rewrite)
{
    if (!stream.isWritable())
        return IEAbortWriting(stream, progress);
    const qint64 start = stream.pos();
    const std::unique_ptr<QIODevice> output = IEMakeWorkStream(stream.size() - start);
    const bool made = rewrite(stream, *output) && !progress.Aborted();
    stream.seek(start);
    if (!made)
        return false;
    if (!output->seek(0) || !IEResizeStream(stream, start + output->size()))
        return IEAbortWriting(stream, progress);
    return CopyRest(*output, stream, progress) && stream.seek(start);
}
