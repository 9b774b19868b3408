#include "controls/files/list/ListCommands.h"

#include "controls/commands/Messages.h"
#include "controls/commands/Occasion.h"
#include "controls/commands/Translate.h"
#include "controls/files/list/FileList.h"
#include "controls/files/transfer/FileOperations.h"
#include "platform/BriefWork.h"

#include <QTimer>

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
    const QList<TFile> files = list.SelectedFiles();
    const auto findLeft = [files] { // also where others have replaced them
        QSet<QString> left;
        for (const TFile& file : files)
            if (IEIdOfFile(file.Path).Exists())
                left += file.Path;
        return left;
    };
    QStringList paths;
    for (const TFile& file : files)
        paths += file.Path;
    const auto remove = [&list, paths] {
        list.Files()->BeginRemoval(paths);
        if (list.SelectedCount() == 0) // the next key is meant for the neighbour
            list.SelectRow(list.currentIndex().row());
    };
    const auto commands = std::make_shared<int>(); // up to this one
    const auto chooseAgain = [=, &list](const QSet<QString>& left) {
        const auto select = [&](const QString& path) { return left.contains(path) && list.SelectPath(path, false); };
        if (*commands != TOccasion::CommandsSoFar())
            return;
        list.Files()->PlaceNow();
        if (std::ranges::any_of(paths, select))
            list.SelectAlso(left.values());
    };
    const auto wereRefused = std::make_shared<bool>();
    const auto putBack = [=, &list](const QSet<QString>& left) {
        constexpr int HandsRest = 400; // milliseconds
        if (std::exchange(*wereRefused, !left.isEmpty()) && left.isEmpty()) // "Delete for Good" in the message
            remove();
        list.Files()->EndRemoval(paths, left);
        if (*wereRefused) // the next key is meant for them
            QTimer::singleShot(HandsRest, &list, [=] { chooseAgain(left); });
    };
    if (!DeleteFiles(&list, files, permanently, [=, &list] { RunBrieflyThen(list, findLeft, putBack); }))
        return;
    remove();
    *commands = TOccasion::CommandsSoFar();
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
