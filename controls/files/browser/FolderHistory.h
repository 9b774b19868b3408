// The folders visited: the way back and forward, and the recent ones that are kept between runs.
#pragma once

#include "controls/commands/MovedFiles.h"

#include <QObject>
#include <QStringList>

#include <optional>

class QMenu;

// Files that keep a list of folders. Nothing is read where there is no such file.
bool WriteFolderList(const QString& fileName, const QStringList& folders);
std::optional<QStringList> ReadFolderList(const QString& fileName);

class TFolderHistory : public QObject
{
    Q_OBJECT
public:
    explicit TFolderHistory(QObject* parent = nullptr);

    int ItemIndex() const { return fIndex; } // of the folder shown, -1 when there is none
    int Count() const { return int(fItems.size()); }
    QString Item(int index) const { return fItems.value(index); }
    bool CanGoBack() const { return fIndex > 0; }
    bool CanGoForward() const { return fIndex < Count() - 1; }
    void Back();
    void Forward();
    void GoTo(int index);
    void Add(const QString& folder); // drops what lay ahead
    void Follow(const TFileMoves& moves);
    void Clear(); // only the folder shown stays

    enum TDirection { Backward, Ahead };
    void FillPopupMenu(QMenu& menu, TDirection direction); // adds entries that browse there

    // Newest first, without doubles.
    QStringList RecentFolders() const { return fRecent; }
    void SetRecentFolders(const QStringList& folders);
    QString NewestThatExists() const;
    // What is kept of folders on such volumes. A mapped drive is a network volume mounted by the system.
    bool SaveMappedDrivePaths = true;
    bool SaveNetworkPaths = true;
    bool SaveRemovableDrivePaths = true;
    bool SaveToFile(const QString& fileName) const;
    bool LoadFromFile(const QString& fileName);

Q_SIGNALS:
    void Change(int itemIndex);
    void BrowseRequested(const QString& folder);

private:
    bool IsToBeSaved(const QString& folder) const;

    QStringList fItems;
    int fIndex = -1;
    QStringList fRecent;
};
