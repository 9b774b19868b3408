#include "carrowby/launch/ImageCommands.h"

#include "carrowby/show/Show.h"
#include "controls/commands/Messages.h"
#include "controls/commands/Translate.h"
#include "controls/files/transfer/TransferWindow.h"
#include "platform/Volumes.h"
#include "suite/launch/LaunchCommands.h"
#include "suite/launch/Launchers.h"
#include "suite/launch/OpenWithCommands.h"
#include "suite/marks/MarkCommands.h"

#include <QMenu>

namespace {

void SendTo1Click(QWidget& window, TShow& show)
{
    show.Stop();
    const QStringList files = show.SelectedPaths();
    auto* menu = new QMenu(&window);
    menu->setObjectName("SendToMenu");
    menu->setAttribute(Qt::WA_DeleteOnClose);
    const auto add = [&](const QString& icon, const QString& caption, const std::function<void()>& send) {
        menu->addAction(QIcon::fromTheme(icon), MenuText(caption), &window, send);
    };
    add("mail-send", tr("Mail Recipient"), [&window, files] { SendFilesByMail(window, files); });
    for (const TVolume& volume : MountedVolumes())
        if (volume.IsRemovable)
            add(volume.IconName, volume.Name,
                [&window, files, volume] { StartTransfer(&window, TFileTransfer::Copy, files, volume.Path); });
    menu->popup(QCursor::pos());
}

} // namespace

void AddImageCommands(TCommands& commands, TShow& show, TCarrowbyOptions& options)
{
    QWidget& window = commands.Window();
    const TCondition shown = [&show] { return show.HasImage(); };
    commands.Add({
        { "Editor1", tr("&Editor"), "document-edit", { Qt::CTRL | Qt::Key_E },
            [&] {
                show.Stop();
                StartEditor(&window, show.SelectedPaths());
            },
            shown },
        { "Search1", tr("Search"), "edit-find", {}, [&] { StartSearch(show.ShownFolder()); }, shown },
        { "OpenFileExplorerHere1", tr("Open File Explorer Here"), "system-file-manager", {},
            [&] { ShowInFileExplorer(window, show.ShownFolder()); }, shown },
        { "SendTo1", tr("Send To"), "document-send", { Qt::CTRL | Qt::Key_T }, [&] { SendTo1Click(window, show); },
            shown },
    });
    AddLaunchCommands(commands, show, { "Kestrane1" });
    AddOpenWithCommands(commands, show, options.OpenWith);
    AddMarkCommands(commands, show, QString(), shown);
}
