#include "suite/favorites/CopyMoveDelete.h"

#include "controls/commands/FollowedFiles.h"
#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/commands/Translate.h"
#include "controls/files/transfer/TransferWindow.h"

#include <QFileDialog>
#include <QFileInfo>
#include <QMessageBox>

namespace {

// A list may name a folder, or a file twice.
void Transfer(QWidget& window, const QString& title, QStringList paths, TFileTransfer::TKind kind,
    const QString& folder, const std::function<void(const QStringList& paths)>& onGone)
{
    QStringList sources, refused;
    paths.removeDuplicates();
    for (const QString& path : std::as_const(paths))
        (QFileInfo(path).isFile() ? sources : refused) += path;
    ShowFailures(&window, title, tr("There is no such file."), refused);
    if (sources.isEmpty())
        return;
    const auto followed = std::make_shared<const TFollowedFiles>(sources);
    StartTransfer(&window, kind, followed, folder, [sources, onGone, followed] {
        QStringList gone; // by their new names
        for (qsizetype i = 0; i < sources.size(); ++i)
            if (const QString path = followed->Path(i); path != sources[i])
                gone += path.isEmpty() ? sources[i] : path;
        if (onGone)
            onGone(gone);
    });
}

// The files themselves, whatever they are called when the question is answered.
std::unique_ptr<const TFollowedFiles> Chosen(QWidget& window, const QString& title, const TCopyMoveDelete& files)
{
    auto chosen = std::make_unique<const TFollowedFiles>(files.Paths());
    if (!chosen->Paths().isEmpty())
        return chosen;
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
        return QFileDialog::getExistingDirectory(
            &window, title, lastFolder.isEmpty() ? QFileInfo(chosen->Paths().value(0)).path() : lastFolder);
    });
    if (folder.isEmpty())
        return;
    lastFolder = folder;
    Transfer(window, title, chosen->Paths(), kind, folder, files.OnGone);
}

void Delete(QWidget& window, const TCopyMoveDelete& files)
{
    const auto chosen = Chosen(window, tr("Delete"), files);
    if (chosen && AskYesOrNo(window, tr("Delete"), files.DeleteQuestion, chosen->Paths()))
        Transfer(window, tr("Delete"), chosen->Paths(), TFileTransfer::Trash, {}, files.OnGone);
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
