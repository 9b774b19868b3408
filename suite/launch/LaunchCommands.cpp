#include "suite/launch/LaunchCommands.h"

#include "controls/commands/Messages.h"
#include "controls/commands/SelectedFiles.h"
#include "controls/commands/Translate.h"
#include "platform/Volumes.h"
#include "platform/desktop/Mail.h"
#include "suite/launch/Launchers.h"

#include <QAction>
#include <QFileInfo>
#include <QWidget>

namespace {

QString WhyNotAttachable(const QFileInfo& file)
{
    if (!file.exists())
        return tr("it no longer exists");
    if (!file.isFile())
        return file.isDir() ? tr("it is a folder") : tr("it is no ordinary file");
    if (file.size() == 0)
        return tr("it is empty");
    return file.isReadable() ? QString() : tr("you may not read it");
}

} // namespace

void AddLaunchCommands(TCommands& commands, const TSelectedFiles& files, const TCommandNames& names)
{
    struct TLauncher
    {
        const char* Program;
        void (QAction::*Offer)(bool);
        TCommand Command;
    };
    QWidget* const window = &commands.Window();
    const TLauncher launchers[] = {
        { "Carrowby", &QAction::setVisible,
            { "Carrowby1", tr("Carrowby"), "view-presentation", { Qt::CTRL | Qt::Key_S },
                [window, &files] { StartCarrowby(window, files.ShownFolder()); }, Always, {}, Always,
                tr("Present the Folder with Carrowby") } },
        { "Editor", &QAction::setVisible,
            { "Editor1", tr("Editor"), "document-edit", { Qt::CTRL | Qt::Key_E },
                [window, &files] { StartEditor(window, files.SelectedPaths()); }, Always, {}, Always,
                tr("Launch Editor") } },
        { "Search", &QAction::setVisible,
            { "FileSearch1", tr("Search"), "edit-find", { Qt::CTRL | Qt::Key_F },
                [&files] { StartSearch(files.ShownFolder()); }, Always, {}, Always, tr("Search in the Folder") } },
        { "PanoptraViewer", &QAction::setEnabled,
            { "PanoptraViewer1", tr("Panoptra Viewer"), "view-multiple-objects", { Qt::CTRL | Qt::Key_U },
                [window, &files] { StartPanoptraViewer(window, files.SelectedPaths()); } } },
        { "Kestrane", &QAction::setEnabled,
            { "Kestrane1", tr("Kestrane"), "user-identity", {}, [window] { StartKestrane(*window); } } },
    };
    for (const TLauncher& launcher : launchers)
        if (names.contains(launcher.Command.Name))
            (commands.Add(launcher.Command).*launcher.Offer)(IsProgramInstalled(launcher.Program));
}

void AddMailCommand(TCommands& commands, const TSelectedFiles& files)
{
    commands.Add({ "EmailSelected1", tr("Email Selected"), "mail-send", { Qt::CTRL | Qt::SHIFT | Qt::Key_M },
        [&] { SendFilesByMail(commands.Window(), files.SelectedPaths()); },
        [&] { return files.SelectedCount() > 0; } });
}

void SendFilesByMail(QWidget& window, const QStringList& paths)
{
    RequireVolume(paths.value(0));
    const QString title = tr("Email Selected");
    QStringList attached, refused;
    for (const QString& path : paths) {
        if (const QString reason = WhyNotAttachable(QFileInfo(path)); reason.isEmpty())
            attached += path;
        else
            refused += OneLine(path) + ": " + reason;
    }
    ShowFailures(&window, title, tr("This can't be attached and is left out of the message."), refused);
    if (attached.isEmpty())
        return;
    ComposeMail({ attached }, &window, [&window, title] {
        ShowWarning(&window, title, tr("No mail program took the message; nothing was sent."),
            tr("Choose a mail program in the settings of your desktop."));
    });
}
