// Files that somebody holds for longer than a moment: a command while it asks or works, the clipboard, a document. On
// any thread.
#pragma once

#include "platform/BackgroundWork.h"
#include "platform/FileId.h"

#include <QList>
#include <QSet>
#include <QStringList>

#include <memory>

class TWatchedFolders;

class TFollowedFiles
{
public:
    explicit TFollowedFiles(const QList<TFile>& files);
    explicit TFollowedFiles(const QStringList& paths); // the files that have these names now

    const QStringList& Given() const;
    // Where the file is, whoever has renamed it or saved it anew. Empty when it is gone; another one may have its name.
    TFile File(qsizetype index) const;
    QString Path(qsizetype index) const { return File(index).Path; }
    // Without those. The window's thread gets the given ones where a volume doesn't answer.
    QStringList Paths() const;

private:
    struct TState;

    std::shared_ptr<TState> fState; // outlives this while a volume doesn't answer
};

// For whoever keeps only names, as a list does: MovedFiles() tells also what other programs rename there.
class TKeptNames
{
public:
    void Set(const QStringList& paths);

private:
    QSet<QString> fFolders;
    std::shared_ptr<TWatchedFolders> fWatches;
    TBackgroundWork fWork; // a volume may not answer
};
