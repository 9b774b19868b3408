#include "suite/launch/ExternalProgramsChooser.h"

#include "controls/commands/Messages.h"
#include "suite/application/OwnedWindow.h"
#include "suite/options/OptionsWindow.h"

#include <QLineEdit>

namespace {

QStringList RowNames()
{
    QStringList names = { "Program Name" };
    for (int row = 1; row <= TOpenWithOptions::Count; ++row)
        names += TExternalProgramsChooserForm::Placeholder(row);
    return names;
}

} // namespace

TExternalProgramsChooserForm::TExternalProgramsChooserForm(QWidget* parent)
    : TProgramsChooserForm(parent, ExternalProgramsFile, RowNames())
{
    setWindowTitle(tr("External Programs Chooser"));
    AddButton(MakeButton("ClearAllButton", tr("Clear All"), [this] { ClearAllButtonClick(); }));
}

QString TExternalProgramsChooserForm::Placeholder(int row)
{
    return QString::number(row) + '.';
}

void TExternalProgramsChooserForm::TakeProgram(int row)
{
    // The same program keeps a name that was given in the file.
    if (const QString path = fProgramPathEdit->text(); path != fGrid.Columns[pcPath][row])
        fGrid.Columns[pcName][row] = FileNameWithoutExtension(path);
    TProgramsChooserForm::TakeProgram(row);
}

// Since every close saves, this can't be undone.
void TExternalProgramsChooserForm::ClearAllButtonClick()
{
    QStringList chosen;
    for (int row = 1; row <= TOpenWithOptions::Count; ++row)
        if (!fGrid.Columns[pcPath][row].isEmpty())
            chosen += fGrid.Columns[pcName][row];
    if (!chosen.isEmpty()
        && !Confirm(
            this, tr("Clear All"), tr("Take all programs out of the list?"), chosen.join(", "), tr("Clear All")))
        return;
    FillNames();
    for (int row = 1; row <= TOpenWithOptions::Count; ++row)
        fGrid.Columns[pcPath][row] = fGrid.Columns[pcParameters][row] = QString();
    ShowGrid();
}

TExternalProgramsChooserForm& GetExternalProgramsChooserForm(QWidget& window)
{
    return OwnedWindow<TExternalProgramsChooserForm>(window);
}
