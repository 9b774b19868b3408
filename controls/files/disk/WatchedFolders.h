// What happens in some folders, whoever does it. The system tells it in one queue for the whole program, which is read
// up to the moment of each question, on any thread.
#pragma once

#include <QByteArray>
#include <QHash>
#include <QList>
#include <QSet>
#include <QString>

#include <functional>

struct TFileMove
{
    QString From;
    QString To; // a file or a whole folder
    bool IsSaving = false; // a new version, written beside it: who knows a file by the name `To` knows it still
};
using TFileMoves = QList<TFileMove>; // in the order in which they were done

struct TFolderNews
{
    // By folder, as it was given: what came, went, or was written to. An empty name stands for anything in it.
    QHash<QString, QSet<QByteArray>> Names;
    // Paths to which something was moved, perhaps over what was there; but not what a program has just written beside
    // it, which is how files are saved anew.
    QStringList Replaced;
    QStringList Gone; // folders that were themselves deleted, moved or unmounted
};

class TWatchedFolders
{
public:
    TWatchedFolders() = default;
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

    // What is renamed or moved within all the folders that the program watches. Set on the window thread; called on
    // any, and mustn't ask for more.
    static void ListenToMoves(std::function<void(const TFileMoves&)> onMoves);
    static void HearMoves(); // up to now

private:
    friend class TWatchQueue;

    std::function<void()> fOnNews;
    TFolderNews fNews;
    QSet<QString> fMade; // since then, and not renamed
};
