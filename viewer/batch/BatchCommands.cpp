#include "viewer/batch/BatchCommands.h"

#include "controls/commands/Commands.h"
#include "controls/commands/SelectedFiles.h"
#include "suite/application/OwnedWindow.h"
#include "viewer/batch/RenameSelectedForm.h"
#include "viewer/batch/SetImageInfoForm.h"
#include "viewer/info/InfoExport.h"

#include <QAction>

namespace {

template <typename TForm> void RunOnSelection(QWidget& window, TSelectedFiles& files, const TSelectOnly& selectOnly)
{
    auto& form = OwnedWindow<TForm>(window);
    if (const QStringList changed = form.Execute(files.SelectedFiles()); !changed.isEmpty())
        files.FilesChanged(changed);
    if (selectOnly && !form.Failed().isEmpty())
        selectOnly(form.Failed());
}

} // namespace

void AddInfoCommands(
    TCommands& commands, TSelectedFiles& files, const TSelectOnly& selectOnly, std::function<QStringList()> exported)
{
    QWidget& window = commands.Window();
    const TCondition imageSelected = [&files] { return files.IsImageSelected(); };
    commands.Add({
        { "SetImageInfo1", QObject::tr("Set Image Info"), "document-edit", { Qt::CTRL | Qt::SHIFT | Qt::Key_S },
            [&, selectOnly] { RunOnSelection<TSetImageInfoForm>(window, files, selectOnly); }, imageSelected },
        { "GenerateImageInfotoCSV1", QObject::tr("Generate Image Info to CSV"), "x-office-spreadsheet",
            { Qt::CTRL | Qt::SHIFT | Qt::Key_V },
            [&, exported] { ExportImageInfo(window, exported ? exported() : files.SelectedPaths()); }, imageSelected },
    });
}

void AddRenameSelectedCommand(TCommands& commands, TSelectedFiles& files, const TSelectOnly& selectOnly)
{
    commands
        .Add({ "RenameSelected1", QObject::tr("Rename Selected"), "edit-rename", { Qt::CTRL | Qt::Key_R },
            [&, selectOnly] { RunOnSelection<TRenameSelectedForm>(commands.Window(), files, selectOnly); },
            [&files] { return files.IsImageSelected(); } })
        .setIconText(QObject::tr("Re&name Selected"));
}
