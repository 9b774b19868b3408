#include "suite/launch/OpenWithCommands.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/commands/SelectedFiles.h"
#include "platform/SettingsFolders.h"
#include "suite/launch/ExternalProgramsChooser.h"
#include "suite/launch/Launchers.h"
#include "suite/options/CommonOptions.h"

#include <QAction>
#include <QApplication>
#include <QProcess>

namespace {

void ShowPrograms(const TProgramGrid& grid, TOpenWithOptions& items)
{
    const int rows = std::min(int(TOpenWithOptions::Count), grid.RowCount() - 1);
    for (int row = 1; row <= rows; ++row) {
        const QString name = grid.Columns[pcName][row];
        items.Captions[size_t(row - 1)] = name;
        items.Enabled[size_t(row - 1)] = QString(name).remove('&') != TExternalProgramsChooserForm::Placeholder(row);
    }
}

// Other programs of the suite write the file too, which this one sees as soon as the user comes back to it.
void FollowChoice(QWidget& window, TOpenWithOptions& items)
{
    const auto read = [&window, &items] {
        if (auto* chooser = window.findChild<TExternalProgramsChooserForm*>())
            ShowPrograms(chooser->Programs(), items);
        else if (TProgramGrid grid; LoadGridFromFile(grid, SettingsFile(ExternalProgramsFile)))
            ShowPrograms(grid, items);
    };
    read();
    QObject::connect(qApp, &QGuiApplication::applicationStateChanged, &window, [read](Qt::ApplicationState state) {
        if (state == Qt::ApplicationActive)
            read();
    });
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
    commands.Add({ "ChooseExternalPrograms1", QObject::tr("Choose Programs"), "configure", {}, [&window, &items] {
                      TExternalProgramsChooserForm& chooser = GetExternalProgramsChooserForm(window);
                      WaitForAnswer(chooser);
                      ShowPrograms(chooser.Programs(), items);
                  } });
    commands.AddMenu({ "OpenWith1", QObject::tr("Open With"), "document-open",
        names + TCommandNames { "", "ChooseExternalPrograms1" } });
    FollowChoice(window, items);
}

void OpenWithExternalProgram(QWidget& window, int row, const QString& path)
{
    const TProgramGrid& grid = GetExternalProgramsChooserForm(window).Programs();
    if (const QString program = grid.Columns[pcPath][row]; program.isEmpty())
        OpenDocument(window, path);
    else
        StartDetached(program, QProcess::splitCommand(grid.Columns[pcParameters][row]) << path);
}
