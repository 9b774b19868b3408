// What happens in some folders, whoever does it. The system tells it in one queue for the whole program, which is read
// up to the moment of each question, on any thread.
#pragma once

#include "platform/FileId.h"

#include <QByteArray>
#include <QHash>
#include <QList>
#include <QSet>
#include <QString>

#include <functional>

struct TFileMove
{
    QString From, To; // a file or a whole folder
    bool IsNew = false; // it was written beside `To`, as programs save files anew: who knew that knows it still
    // Of one that has gone to another volume, where the system knows it as another file.
    TFileId Was = {}, Now = {};
};
using TFileMoves = QList<TFileMove>; // in the order in which they were done

struct TFolderNews
{
    // By folder, as it was given: what came, went, or was written to. An empty name stands for anything in it.
    QHash<QString, QSet<QByteArray>> Names;
    QStringList Replaced; // paths that files have left, or to which others were moved
    QStringList Gone; // folders that were themselves deleted, moved or unmounted
};

class TWatchedFolders
{
public:
    explicit TWatchedFolders(bool onlyMoves = false) // which all hear together
        : fOnlyMoves(onlyMoves)
    { }
    ~TWatchedFolders() { Clear(); }
    TWatchedFolders(const TWatchedFolders&) = delete;
    TWatchedFolders& operator=(const TWatchedFolders&) = delete;

    bool Add(const QString& folder); // may wait for its volume; false where the system tells nothing
    void Clear();
    [[nodiscard]] TFolderNews Take(); // since the last time

    void Listen(std::function<void()> onNews); // on the window thread; it is called there

    // What is renamed or moved in all the folders that the program watches. Set on the window thread; called on any,
    // and mustn't ask for more.
    static void ListenToMoves(std::function<void(const TFileMoves&)> onMoves);
    static void HearMoves(); // up to now
    // In a second; to rename a photo takes two. Of a folder with more, only that something changes there is told.
    static int& ManyEvents();

private:
    friend class TWatchQueue;

    const bool fOnlyMoves;
    std::function<void()> fOnNews;
    TFolderNews fNews;
};
