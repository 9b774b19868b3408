#include "suite/favorites/CopyMoveDelete.h"

#include "controls/commands/FollowedFiles.h"
#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/commands/MovedFiles.h"
#include "controls/commands/Translate.h"
#include "controls/files/transfer/TransferWindow.h"
#include "platform/BriefWork.h"
#include "platform/Volumes.h"

#include <QFileDialog>
#include <QFileInfo>
#include <QMessageBox>

namespace {

using TChosen = std::shared_ptr<const TFollowedFiles>;

void Start(QWidget& window, const TChosen& files, TFileTransfer::TKind kind, const QString& folder,
    const std::function<void(const QStringList& paths)>& onGone)
{
    const auto findGone = [given = files->Given(), moves = MovedFiles().Count()] {
        QStringList paths = NewPaths(given, MovedFiles().Since(moves)); // which the list has by now
        for (qsizetype i = 0; i < paths.size(); ++i)
            if (paths[i] == given[i] && QFileInfo::exists(given[i]))
                paths[i].clear();
        paths.removeAll(QString());
        return paths;
    };
    StartTransfer(&window, kind, files, folder, [&window, findGone, onGone, kind] {
        if (onGone && kind != TFileTransfer::Copy)
            RunBrieflyThen(window, findGone, [onGone](const QStringList& paths) {
                MovedFiles().Tell({}); // at once, or the list may still have the old names
                onGone(paths);
            });
    });
}

// A list may name a folder, or a file twice.
void Transfer(QWidget& window, const QString& title, const TChosen& chosen, TFileTransfer::TKind kind,
    const QString& folder, const std::function<void(const QStringList& paths)>& onGone)
{
    struct TFound
    {
        TChosen Files;
        QStringList Refused;
    };
    const auto look = [chosen, kind] {
        QList<TFile> files;
        QStringList refused;
        QSet<QString> met;
        for (qsizetype i = 0; i < chosen->Given().size(); ++i) {
            const QString& given = chosen->Given()[i];
            const TFile file = kind == TFileTransfer::Copy ? chosen->FileOrNewVersion(i) : chosen->File(i);
            const QString path = file.Path.isEmpty() ? given : file.Path;
            if (met.contains(path))
                continue;
            met += path;
            if (QFileInfo(file.Path).isFile())
                files += file;
            else
                refused += path + ": " + (file.Path.isEmpty() ? WhyMissing(given) : tr("There is no such file."));
        }
        return TFound { std::make_shared<const TFollowedFiles>(files), refused };
    };
    RunBrieflyThen(window, look, [=, &window](const TFound& found) {
        ShowFailures(&window, title, tr("Not everything could be done."), found.Refused);
        if (!found.Files->Given().isEmpty())
            Start(window, found.Files, kind, folder, onGone);
    });
}

// The files themselves, whatever they are called when the question is answered.
TChosen Chosen(QWidget& window, const QString& title, const TCopyMoveDelete& files)
{
    const QList<TFile> chosen = files.Files();
    if (!chosen.isEmpty())
        return std::make_shared<const TFollowedFiles>(chosen);
    ShowWarning(&window, title, tr("The file is gone, or it holds another picture now."));
    return nullptr;
}

void TransferTo(QWidget& window, const QString& title, const TCopyMoveDelete& files, TFileTransfer::TKind kind)
{
    static QString lastFolder;
    const auto chosen = Chosen(window, title, files);
    if (!chosen)
        return;
    const QString folder = WaitForAnswer([&] {
        return QFileDialog::getExistingDirectory(&window, title,
            FolderToBegin(lastFolder.isEmpty() ? QFileInfo(chosen->Given().first()).path() : lastFolder));
    });
    if (folder.isEmpty())
        return;
    lastFolder = folder;
    Transfer(window, title, chosen, kind, folder, files.OnGone);
}

void Delete(QWidget& window, const TCopyMoveDelete& files)
{
    const auto chosen = Chosen(window, tr("Delete"), files);
    if (chosen && AskYesOrNo(window, tr("Delete"), files.DeleteQuestion, chosen->Given()))
        Transfer(window, tr("Delete"), chosen, TFileTransfer::Trash, {}, files.OnGone);
}

} // namespace

void AddCopyMoveDeleteMenu(TCommands& commands, const TCopyMoveDelete& files)
{
    QWidget& window = commands.Window();
    const TCommandNames items = { "CopyAllTo" + files.Number, "MoveAllTo" + files.Number, "DeleteAll" + files.Number };
    commands.Add({
        { items[0], tr("Copy"), "edit-copy", {},
            [&window, files] { TransferTo(window, tr("Copy To"), files, TFileTransfer::Copy); }, files.Enabled },
        { items[1], tr("Move"), "edit-move", {},
            [&window, files] { TransferTo(window, tr("Move To"), files, TFileTransfer::Move); }, files.Enabled },
        { items[2], tr("Delete"), "edit-delete", {}, [&window, files] { Delete(window, files); }, files.Enabled },
    });
    commands.AddMenu({ "CopyMoveDeleteButton" + files.Number, tr(" Copy / Move / Delete"), "folder", items,
        files.Enabled, Always, files.Hint });
}

bool AskYesOrNo(QWidget& window, const QString& title, const QString& question, const QStringList& paths)
{
    QMessageBox box(QMessageBox::Warning, title, {}, QMessageBox::Yes | QMessageBox::No, &window);
    SetMessageTexts(box, question, paths);
    box.setDefaultButton(QMessageBox::No);
    return WaitForAnswer(box) == QMessageBox::Yes;
}
