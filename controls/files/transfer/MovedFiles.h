// What the suite renames and moves, told to every window, so that whoever shows, edits or lists a file follows it.
//
//     connect(&MovedFiles(), &TMovedFiles::Moved, this, [this](const TFileMoves& moves) {
//         SetPath(NewPath(fPath, moves));
//     });
#pragma once

#include <QList>
#include <QObject>
#include <QString>

struct TFileMove
{
    QString From;
    QString To; // a file or a whole folder
};
using TFileMoves = QList<TFileMove>; // in the order in which they were done

[[nodiscard]] QString NewPath(QString path, const TFileMoves& moves); // the same when none concerns it

class TMovedFiles : public QObject
{
    Q_OBJECT
public:
    void Tell(const TFileMoves& moves); // after they were done; from any thread

Q_SIGNALS:
    void Moved(const TFileMoves& moves); // on the window thread
};

TMovedFiles& MovedFiles(); // of the program
