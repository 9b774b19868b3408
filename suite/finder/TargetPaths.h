// The plan of a search: which folders are walked, how deep, and with which masks.
//
// A folder entry is a path, with a prefix if it is to be walked in its own way:
//     <path     that folder only          3>path      three levels
//     >path     all levels                2-4>path    four levels, with the files from the second on
// A path in double quotes is taken as it stands (a quote in it is doubled), and "~" is the home folder.
#pragma once

#include <QStringList>

#include <deque>

struct TTargetPath
{
    QString Folder; // absolute, ends with "/"
    QStringList FileMasks;
    bool Recursive = true;
    quint16 MinLevel = 0; // the folder itself is level 1
    quint16 MaxLevel = 0; // 0: no limit

    bool ReportsLevel(int level) const { return level >= MinLevel; }
    bool WalksBelow(int level) const { return Recursive && (MaxLevel == 0 || level < MaxLevel); }
};

class TTargetPaths
{
public:
    // A later entry for a folder adds its masks and overrides the rest.
    TTargetPath& AddFolderAndMasks(
        QStringView folderInfo, const QStringList& fileMasks, bool recursive, quint16 minLevel, quint16 maxLevel);
    // A folder entry followed by a name or mask.
    TTargetPath& AddPath(QStringView pathInfo, bool recursive, quint16 minLevel, quint16 maxLevel);
    TTargetPath* Find(const QString& folder);

    std::deque<TTargetPath> Items;
};

// The entry that means exactly this folder, whatever its name holds: the path itself, or the path in quotes.
QString LocationOfFolder(const QString& folder);
