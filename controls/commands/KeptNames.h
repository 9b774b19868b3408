// Names that somebody keeps for long, as a title, a list of favorites or the clipboard does, without holding the files.
#pragma once

#include "controls/files/disk/WatchedFolders.h"
#include "platform/BackgroundWork.h"

#include <QSet>
#include <QStringList>

#include <memory>

// While it lives, MovedFiles() tells also what other programs rename there. It may wait for the volume.
[[nodiscard]] std::shared_ptr<TWatchedFolders> WatchNames(const QStringList& paths);

// The same without waiting, on the window thread.
class TKeptNames
{
public:
    void Set(const QStringList& paths);

private:
    QSet<QString> fFolders;
    std::shared_ptr<TWatchedFolders> fWatches;
    TBackgroundWork fWork;
};
