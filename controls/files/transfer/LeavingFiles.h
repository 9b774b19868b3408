// Files that were copied to be moved. Each stays until its copy is safe, and then leaves. Where somebody has changed
// it, or taken it elsewhere, it is the one that counts, and its copy goes.
#pragma once

#include "controls/files/disk/WatchedFolders.h"
#include "controls/files/transfer/Place.h"

#include <QByteArrayList>
#include <QDeadlineTimer>
#include <QStringList>

#include <map>
#include <memory>
#include <vector>

struct TLeavingFile
{
    TPlace From, To;
    struct stat Facts; // when it was copied
    int Input; // open, which keeps other transfers away; -1: it is a link
    TFileMove Move; // as the windows know it
    size_t Source; // that it is, or lies in
};

class TLeavingFiles
{
public:
    void Add(const TLeavingFile& file); // and closes it in the end
    void Remove(); // now
    void RemoveDue(); // those that have waited for others long enough

    // The end of each one's stay. Where others have been at it, its source may still hold something to be moved.
    std::function<void(size_t source, bool isAgain)> OnEnd;

    QStringList Errors() const; // of those that can't be removed

private:
    struct TCopied;

    std::vector<std::shared_ptr<const TCopied>> fFiles;
    QDeadlineTimer fPatience;
    std::map<int, QByteArrayList> fStaying; // by the system's error
};

// Another program may have saved a new version under the name or into the file, or renamed that. `file` is open, or -1.
bool IsStill(const TPlace& place, const struct stat& before, int file);
