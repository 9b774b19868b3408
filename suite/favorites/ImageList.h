// The list of pictures, and the commands that fill and sort it.
#pragma once

#include "controls/commands/Commands.h"
#include "controls/commands/SelectedFiles.h"
#include "controls/dialogs/files/ImageFileDialogs.h"
#include "controls/widgets/EntryList.h"

#include <QSet>

class TImageList : public TEntryList, public TSelectedFiles
{
    Q_OBJECT
public:
    TImageList(TCommands& commands, const QString& emptyText);

    QStringList Paths() const;
    int UnsavedCount() const; // entries that no list file has
    void SetSaved();
    QStringList SelectedPaths() const override;
    int SelectedCount() const override { return SelectionCount(); }
    QString SelectedPath() const override;
    void SetAddFolder(const QString& folder) { fOpenDialog.InitialDir = folder; } // where "Add to List" begins

    void AddEntries(QStringList entries); // all but videos
    void AddImages(QStringList paths); // those that are named as images
    void SelectWhere(const std::function<bool(const QString& path)>& wanted); // and nothing else
    void SelectMissing(); // without those on a volume that doesn't answer

    // For the window, which takes drops anywhere.
    static void AcceptFiles(QDragEnterEvent& event);
    void AddDropped(QDropEvent& event);

private:
    void AddToListClick();

    TOpenZidarUdDialog fOpenDialog;
    QSet<QString> fSaved;
};

// For lists of paths, or of lines of a custom show.
void WatchFoldersOf(TEntryList& list); // so that MovedFiles() tells also what other programs rename there
void FollowMovedFiles(TEntryList& list);
