#include "controls/files/list/ListCommands.h"

#include "controls/commands/Messages.h"
#include "controls/commands/Occasion.h"
#include "controls/commands/Translate.h"
#include "controls/files/list/FileList.h"
#include "controls/files/transfer/FileOperations.h"
#include "platform/BriefWork.h"

#include <algorithm>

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
    if (!list.Files() || list.Files()->Folder().isEmpty())
        return;
    list.Files()->ShowAtOnce();
    PasteFiles(&list, list.Files()->Folder());
}

void DeleteSelected(TFileList& list, bool permanently)
{
    static QSet<quint64> refusing; // volumes where the last Delete was refused: photos stay chosen until they are gone
    const QList<TFile> files = list.SelectedFiles();
    const auto findLeft = [files] { // also where others have replaced them
        QSet<QString> left;
        for (const TFile& file : files)
            if (IEIdOfFile(file.Path).Exists())
                left += file.Path;
        return left;
    };
    QStringList paths;
    QSet<quint64> volumes;
    for (const TFile& file : files) {
        paths += file.Path;
        volumes += file.Id.Volume;
    }
    const auto remove = [&list](const QStringList& leaving) {
        list.Files()->BeginRemoval(leaving);
        if (list.SelectedCount() == 0) // the next key is meant for the neighbour
            list.SelectRow(list.currentIndex().row());
    };
    struct TProgress
    {
        bool AreListed;
        bool IsToTrash; // else for good, also when that was chosen in the message
        int Commands = 0; // up to this one
    };
    const auto progress = std::make_shared<TProgress>(refusing.intersects(volumes), !permanently);
    const auto end = [=, &list](const QSet<QString>& left) {
        if (std::exchange(progress->IsToTrash, false))
            left.isEmpty() ? refusing -= volumes : refusing |= volumes;
        const bool wereListed = std::exchange(progress->AreListed, true);
        if (const QSet<QString> gone = QSet(paths.begin(), paths.end()) - left; wereListed && !gone.isEmpty())
            remove(gone.values());
        list.Files()->EndRemoval(paths, left);
        if (wereListed || left.isEmpty() || progress->Commands != TOccasion::CommandsSoFar())
            return;
        list.Files()->PlaceNow(); // the next key is meant for what came back
        const auto select = [&](const QString& path) { return left.contains(path) && list.SelectPath(path, false); };
        if (std::ranges::any_of(paths, select))
            list.SelectAlso(left.values());
    };
    if (!DeleteFiles(&list, files, permanently, [=, &list] { RunBrieflyThen(list, findLeft, end); }))
        return;
    if (!progress->AreListed)
        remove(paths);
    progress->Commands = TOccasion::CommandsSoFar();
}

void MakeFolderIn(TFileList& list)
{
    struct TMade
    {
        QString Path, Problem;
    };
    const auto make = [parent = list.Files()->Folder()] {
        TMade made;
        made.Problem = MakeNewFolder(parent, made.Path);
        return made;
    };
    const auto isMade = [&list](const TMade& made) {
        if (!made.Problem.isEmpty())
            ShowWarning(&list, tr("New Folder"), made.Problem);
        return made.Problem.isEmpty();
    };
    const std::optional<TMade> folder = RunBriefly(list, make, isMade);
    if (!folder || !isMade(*folder)) // when it comes late, the list has it like any other
        return;
    list.Files()->Adopt(folder->Path);
    if (list.SelectPath(folder->Path, false))
        list.EditSelected();
}
