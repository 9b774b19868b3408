// Files that were copied to be moved. Each stays until its copy is safe, and then leaves. One that was
// changed meanwhile stays, and its copy goes. They refer to open folders: Remove comes before one of these closes.
#pragma once

#include "controls/files/disk/WatchedFolders.h"
#include "controls/files/transfer/Place.h"

#include <QByteArrayList>
#include <QDeadlineTimer>
#include <QStringList>

#include <map>
#include <vector>

struct TLeavingFile
{
    TPlace From, To;
    struct stat Facts; // when it was copied
    TFileMove Move; // as the windows know it
};

class TLeavingFiles
{
public:
    void Add(const TLeavingFile& file);
    bool IsLast(const TPlace& from) const { return !fFiles.empty() && fFiles.back().From.Path == from.Path; }
    void Remove(); // now
    void RemoveDue(); // those that have waited for others long enough
    static void TellMove(const TLeavingFile& file); // with the names that its folders have now

    QStringList Errors() const; // of those that can't be removed

private:
    std::vector<TLeavingFile> fFiles;
    QDeadlineTimer fPatience;
    QByteArrayList fChanged;
    std::map<int, QByteArrayList> fStaying; // by the system's error
};
