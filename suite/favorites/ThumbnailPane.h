// The pictures that the list held when the pane was opened or reloaded. The window grows for it.
#pragma once

#include "controls/commands/Commands.h"
#include "controls/files/disk/FolderWatch.h"
#include "controls/framegrid/FrameGrid.h"
#include "platform/FileId.h"

class TImageList;

class TThumbnailPane : public TZidarUdMView
{
    Q_OBJECT
public:
    TThumbnailPane(TCommands& commands, TImageList& list); // adds "BrowseAll1" and "Reload1"

    void Close();

    std::function<QRect()> Room; // that the window grows to; absent: the desktop
    bool SortedByName = false;

private:
    void Open();
    void Fill();
    void Load(const QStringList& paths);
    void WatchFolders();
    void FollowFiles(); // each thumbnail shows what its file holds now
    void ChooseInList(int index);
    void ShowChoice(); // the thumbnail of the entry that commands would act on

    TImageList& fList;
    QStringList fPaths; // by thumbnail, as the next
    std::vector<TFileStamp> fStamps;
    TFolderWatch fWatch;
    QRect fWindowBefore;
    int fEntryCount = 0; // when it was filled
    bool fIsCurrent = false; // open, and no entry has come or gone since; else "Browse All" fills it
};
