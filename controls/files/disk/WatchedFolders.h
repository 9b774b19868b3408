// What happens in some folders, whoever does it. The system tells it in one queue for the whole program, which is read
// up to the moment of each question, on any thread.
#pragma once

#include <QByteArray>
#include <QHash>
#include <QList>
#include <QSet>
#include <QString>

#include <chrono>
#include <functional>

struct TFileMove
{
    QString From; // empty: where the program doesn't watch
    QString To; // a file or a whole folder
    // When a program wrote it beside `To`, which is how files are saved anew: who knew `To` before knows it still.
    // 0: it is another file.
    qint64 Written = 0; // by MomentNow
};
using TFileMoves = QList<TFileMove>; // in the order in which they were done

inline qint64 MomentNow()
{
    return std::chrono::steady_clock::now().time_since_epoch().count();
}

struct TFolderNews
{
    // By folder, as it was given: what came, went, or was written to. An empty name stands for anything in it.
    QHash<QString, QSet<QByteArray>> Names;
    QStringList Replaced; // paths to which another file was moved, perhaps over what was there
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
    // Only what the program watches already, by the same path: this never waits, and hears also what has happened since
    // the queue was last read.
    bool Join(const QString& folder);
    void Clear();
    [[nodiscard]] TFolderNews Take(); // since the last time

    void Listen(std::function<void()> onNews); // on the window thread; it is called there

    // What is renamed or moved in all the folders that the program watches; an empty move stands for more than the
    // system could tell. Set on the window thread; called on any, and mustn't ask for more.
    static void ListenToMoves(std::function<void(const TFileMoves&)> onMoves);
    static void HearMoves(); // up to now

private:
    friend class TWatchQueue;

    const bool fOnlyMoves;
    std::function<void()> fOnNews;
    TFolderNews fNews;
};
