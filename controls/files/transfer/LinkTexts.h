// What links say in their new places, so that they lead to the same files as before. One that leads to another part of
// the same chosen folder leads to that of the new folder.
#pragma once

#include "controls/files/disk/WatchedFolders.h"
#include "controls/files/transfer/Place.h"

#include <utility>
#include <vector>

class TLinkTexts
{
public:
    using TChanges = std::vector<std::pair<QByteArray, QByteArray>>; // new paths, with what these have to say

    TFileMoves Moves; // so far, without links on the way
    QByteArray Source; // the chosen file or folder whose turn it is

    QByteArray TextOf(const TPlace& link, const QByteArray& newPath) const;
    void FindChanges(const TPlace& folder, const QByteArray& newPath, TChanges& changes) const;
};

int ChangeLink(const TOpenFolder& folder, const QByteArray& path, const QByteArray& text); // 0 or the system's error
