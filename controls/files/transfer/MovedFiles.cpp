#include "controls/files/transfer/MovedFiles.h"

#include <QCoreApplication>

QString NewPath(QString path, const TFileMoves& moves)
{
    for (const TFileMove& move : moves)
        if (path == move.From || (path.startsWith(move.From) && path[move.From.size()] == '/'))
            path.replace(0, move.From.size(), move.To);
    return path;
}

void TMovedFiles::Tell(const TFileMoves& moves)
{
    if (!moves.isEmpty())
        QMetaObject::invokeMethod(this, [this, moves] { Q_EMIT Moved(moves); });
}

TMovedFiles& MovedFiles()
{
    static TMovedFiles* const files = [] {
        auto* made = new TMovedFiles; // never deleted, since windows may outlive everything else
        if (QCoreApplication::instance())
            made->moveToThread(QCoreApplication::instance()->thread());
        return made;
    }();
    return *files;
}
