#include "suite/launch/OpenWithCommands.h"

#include "controls/commands/Messages.h"
#include "controls/commands/SelectedFiles.h"
#include "suite/launch/ExternalProgramsChooser.h"
#include "suite/launch/Launchers.h"
#include "suite/options/CommonOptions.h"

#include <QAction>
#include <QProcess>

namespace {

void ChooseExternalPrograms1Click(QWidget& window, TOpenWithOptions& items)
{
    TExternalProgramsChooserForm& chooser = GetExternalProgramsChooserForm(window);
    chooser.exec();
    const QStringList names = chooser.Programs().Columns[pcName];
    for (int row = 1; row <= TOpenWithOptions::Count; ++row) {
        items.Captions[size_t(row - 1)] = names[row];
        items.Enabled[size_t(row - 1)] = QString(names[row]).remove('&') != chooser.Placeholder(row);
    }
}

} // namespace

void AddOpenWithCommands(
    TCommands& commands, const TSelectedFiles& files, TOpenWithOptions& items, const TCondition& possible)
{
    QWidget& window = commands.Window();
    TCommandNames names;
    for (int row = 1; row <= TOpenWithOptions::Count; ++row) {
        const TTextOption& caption = items.Captions[size_t(row - 1)];
        const TCheckOption& enabled = items.Enabled[size_t(row - 1)];
        names += caption.Name.toLatin1();
        QAction& action = commands.Add({ names.last(), {}, "", { Qt::ALT | Qt::Key(Qt::Key_0 + row) },
            [&window, &files, row] { OpenWithExternalProgram(window, row, files.SelectedPath()); },
            [&enabled, &files, possible] {
                return enabled.Value() && files.IsImageSelected() && (!possible || possible());
            } });
        caption.Watch(&action, [&action, &caption] { action.setText(MenuText(caption)); });
    }
    commands.Add({ "ChooseExternalPrograms1", QObject::tr("Choose Programs"), "configure", {},
        [&window, &items] { ChooseExternalPrograms1Click(window, items); } });
    commands.AddMenu({ "OpenWith1", QObject::tr("Open With"), "document-open",
        names + TCommandNames { "", "ChooseExternalPrograms1" } });
}

void OpenWithExternalProgram(QWidget& window, int row, const QString& path)
{
    const TProgramGrid& grid = GetExternalProgramsChooserForm(window).Programs();
    if (const QString program = grid.Columns[pcPath][row]; program.isEmpty())
        OpenDocument(window, path);
    else
        StartDetached(program, QProcess::splitCommand(grid.Columns[pcParameters][row]) << path);
}
