#include "viewer/batch/BatchCommands.h"

#include "controls/commands/Commands.h"
#include "controls/commands/SelectedFiles.h"
#include "suite/application/OwnedWindow.h"
#include "viewer/batch/RenameSelectedForm.h"
#include "viewer/batch/SetImageInfoForm.h"
#include "viewer/info/InfoExport.h"

#include <QAction>

namespace {

template <typename TForm> void RunOnSelection(QWidget& window, TSelectedFiles& files)
{
    if (const QStringList changed = OwnedWindow<TForm>(window).Execute(files.SelectedFiles()); !changed.isEmpty())
        files.FilesChanged(changed);
}

} // namespace

void AddInfoCommands(TCommands& commands, TSelectedFiles& files, std::function<QStringList()> exported)
{
    QWidget& window = commands.Window();
    const TCondition imageSelected = [&files] { return files.IsImageSelected(); };
    commands.Add({
        { "SetImageInfo1", QObject::tr("Set Image Info"), "document-edit", { Qt::CTRL | Qt::SHIFT | Qt::Key_S },
            [&] { RunOnSelection<TSetImageInfoForm>(window, files); }, imageSelected },
        { "GenerateImageInfotoCSV1", QObject::tr("Generate Image Info to CSV"), "x-office-spreadsheet",
            { Qt::CTRL | Qt::SHIFT | Qt::Key_V },
            [&, exported] { ExportImageInfo(window, exported ? exported() : files.SelectedPaths()); }, imageSelected },
    });
}

void AddRenameSelectedCommand(TCommands& commands, TSelectedFiles& files)
{
    commands
        .Add({ "RenameSelected1", QObject::tr("Rename Selected"), "edit-rename", { Qt::CTRL | Qt::Key_R },
            [&] { RunOnSelection<TRenameSelectedForm>(commands.Window(), files); },
            [&files] { return files.IsImageSelected(); } })
        .setIconText(QObject::tr("Re&name Selected"));
}
