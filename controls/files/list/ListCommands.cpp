#include "controls/files/list/ListCommands.h"

#include "controls/commands/Messages.h"
#include "controls/commands/Translate.h"
#include "controls/files/list/FileList.h"
#include "controls/files/transfer/FileOperations.h"

void CopySelected(const TFileList& list)
{
    PutFilesOnClipboard(list.SelectedFiles(), false);
}

void CutSelected(const TFileList& list)
{
    PutFilesOnClipboard(list.SelectedFiles(), true);
}

void PasteInto(TFileList& list)
{
    if (list.Files() && !list.Files()->Folder().isEmpty())
        PasteFiles(&list, list.Files()->Folder());
}

void DeleteSelected(TFileList& list, bool permanently)
{
    const QList<TFile> files = list.SelectedFiles();
    if (!DeleteFiles(&list, files, permanently))
        return;
    QStringList leaving;
    for (const TFile& file : files)
        leaving += file.Path;
    list.GoOnAfter(leaving);
    list.RereadAndRefresh();
}

void MakeFolderIn(TFileList& list)
{
    QString made;
    if (const QString error = MakeNewFolder(list.Files()->Folder(), made); !error.isEmpty()) {
        ShowWarning(&list, tr("New Folder"), error);
        return;
    }
    list.Files()->Adopt(made);
    if (list.SelectPath(made, false))
        list.EditSelected();
}
