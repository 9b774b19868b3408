#include "suite/launch/ProgramsChooser.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/dialogs/files/ChosenName.h"
#include "controls/dialogs/files/PlainIcons.h"
#include "controls/widgets/KeepChosen.h"
#include "platform/SettingsFolders.h"
#include "platform/Volumes.h"
#include "suite/launch/Help.h"
#include "suite/launch/PathList.h"
#include "suite/options/OptionsWindow.h"

#include <QDialogButtonBox>
#include <QFileDialog>
#include <QHeaderView>
#include <QLineEdit>
#include <QPushButton>
#include <QTableWidget>
#include <QVBoxLayout>

namespace {

QLineEdit* MakeEdit(const char* name, const QString& hint)
{
    auto* edit = new QLineEdit;
    edit->setObjectName(name);
    edit->setToolTip(hint);
    edit->setPlaceholderText(hint);
    return edit;
}

QString AskForProgram(QWidget* window, const QString& before)
{
    static TPlainIcons icons("application-x-executable"); // outlasts folders that hang
    QFileDialog dialog(window, QObject::tr("Browse Program"),
        FolderToBegin(before.isEmpty() ? "/usr/bin" : QFileInfo(before).path()), QObject::tr("Program File (*)"));
    dialog.setFileMode(QFileDialog::ExistingFile);
    dialog.setOption(QFileDialog::DontResolveSymlinks); // a link outlives an update, and may choose what a program does
    dialog.setIconProvider(&icons);
    const QString program = WaitForFiles(dialog).value(0);
    // Others that name no folder begin where the last one was. That one waits at its end for all that lies there.
    if (std::ranges::all_of(MountedVolumes(), [](const TVolume& volume) { return VolumeAnswers(volume.Path); }))
        (void)QFileDialog(nullptr, {}, QDir::homePath());
    return program;
}

} // namespace

TProgramsChooserForm::TProgramsChooserForm(QWidget* parent, const QString& fileName, const QStringList& names)
    : QDialog(parent)
    , fProgramPathEdit(MakeEdit("ProgramPathEdit", tr("Program Path")))
    , fProgramParametersEdit(MakeEdit("ProgramParametersEdit", tr("Parameters for Program")))
    , fCommands(*this)
    , fFileName(fileName)
    , fNames(names)
    , fTable(new QTableWidget)
    , fButtons(new QDialogButtonBox)
{
    AddHelpCommand(fCommands);
    fProgramPathEdit->setReadOnly(true);
    fTable->setObjectName("StringGrid1");
    fTable->setSelectionBehavior(QAbstractItemView::SelectRows);
    fTable->setSelectionMode(QAbstractItemView::SingleSelection);
    KeepChosen(*fTable);
    fTable->setEditTriggers(QAbstractItemView::NoEditTriggers);
    fTable->setTabKeyNavigation(false);
    fTable->setWordWrap(false);
    fTable->setTextElideMode(Qt::ElideMiddle);
    fTable->verticalHeader()->hide();
    fTable->verticalHeader()->setDefaultSectionSize(fontMetrics().height() + 8);
    fTable->setColumnCount(pcParameters + 1);
    fTable->setColumnWidth(pcName, 200);
    fTable->setColumnWidth(pcPath, 400);
    fTable->horizontalHeader()->setStretchLastSection(true);
    fTable->horizontalHeader()->setHighlightSections(false);
    fTable->horizontalHeader()->setDefaultAlignment(Qt::AlignLeft);
    connect(fTable, &QTableWidget::currentCellChanged, this, &TProgramsChooserForm::CellChosen);
    connect(fTable, &QTableWidget::doubleClicked, this, &TProgramsChooserForm::BrowseButtonClick);
    MakeLayout();
}

void TProgramsChooserForm::MakeLayout()
{
    QPushButton* browse = MakeButton("BrowseButton", tr("Browse"), [this] { BrowseButtonClick(); });
    browse->setToolTip(tr("Browse Program"));
    QPushButton* change = MakeButton("ChangeButton", tr("Change"), [this] { ChangeButtonClick(); });
    change->setToolTip(tr("Apply Program Path and Parameters to Selected Line"));
    change->setEnabled(false);
    connect(fProgramPathEdit, &QLineEdit::textChanged, change,
        [change](const QString& path) { change->setEnabled(!path.isEmpty()); });
    connect(fProgramParametersEdit, &QLineEdit::returnPressed, change, &QPushButton::click);
    QPushButton* apply = MakeButton("ApplyButton", tr("A&pply"), [this] { accept(); });
    apply->setToolTip(tr("Saves Config"));

    auto* chosen = new QGroupBox(tr("Program of the Selected Line"));
    auto* lines = new QGridLayout(chosen);
    lines->addWidget(fProgramPathEdit, 0, 0);
    lines->addWidget(browse, 0, 1);
    lines->addWidget(fProgramParametersEdit, 1, 0);
    lines->addWidget(change, 1, 1);

    fButtons->addButton(apply, QDialogButtonBox::ApplyRole);

    auto* layout = new QVBoxLayout(this);
    layout->addWidget(fTable, 1);
    layout->addWidget(chosen);
    layout->addWidget(fButtons);
    resize(840, 390);
}

void TProgramsChooserForm::AddButton(QPushButton* button)
{
    fButtons->addButton(button, QDialogButtonBox::ResetRole);
}

void TProgramsChooserForm::FillNames()
{
    std::ranges::copy(fNames, fGrid.Columns[pcName].begin());
    fGrid.Columns[pcPath][0] = "Path";
    fGrid.Columns[pcParameters][0] = "Parameters";
}

const TProgramGrid& TProgramsChooserForm::Programs()
{
    if (fUnsaved)
        return fGrid;
    fGrid = { QList<QStringList>(pcParameters + 1, QStringList(fNames.size(), QString())) };
    FillNames();
    if (LoadGridFromFile(fGrid, SettingsFile(fFileName)) && fGrid.Columns[pcName][0].isEmpty())
        FillNames();
    return fGrid;
}

void TProgramsChooserForm::showEvent(QShowEvent* event)
{
    fSaved = fUnsaved ? QList<QStringList>() : Programs().Columns;
    fUnsaved = true;
    ShowGrid();
    QDialog::showEvent(event);
}

void TProgramsChooserForm::done(int result)
{
    const TAskingClose asking;
    if (result == Accepted) // a program that was browsed for isn't lost for want of "Change"
        ChangeButtonClick();
    QString error;
    // What another program has saved in the meantime is not replaced for nothing.
    fUnsaved = fGrid.Columns != fSaved && !SaveGridToFile(fGrid, SettingsFile(fFileName), &error);
    if (fUnsaved)
        ShowWarning(this, windowTitle(), tr("The programs could not be saved. They hold until this one ends."), error);
    QDialog::done(result);
}

void TProgramsChooserForm::ShowGrid()
{
    fTable->setColumnCount(fGrid.ColCount());
    fTable->setRowCount(fGrid.RowCount() - 1);
    for (int column = 0; column < fGrid.ColCount(); ++column) {
        fTable->setHorizontalHeaderItem(column, new QTableWidgetItem(fGrid.Columns[column][0]));
        for (int row = 1; row < fGrid.RowCount(); ++row)
            fTable->setItem(row - 1, column, new QTableWidgetItem(fGrid.Columns[column][row]));
    }
    fTable->setCurrentCell(std::max(0, fTable->currentRow()), pcName);
    CellChosen();
}

void TProgramsChooserForm::CellChosen()
{
    const int row = std::max(0, fTable->currentRow()) + 1;
    fProgramPathEdit->setText(fGrid.Columns[pcPath].value(row));
    fProgramParametersEdit->setText(fGrid.Columns[pcParameters].value(row));
}

void TProgramsChooserForm::BrowseButtonClick()
{
    const QString path = AskForProgram(this, fProgramPathEdit->text());
    if (path.isEmpty())
        return;
    if (!QFileInfo(path).isExecutable()) {
        ShowWarning(this, windowTitle(), tr("This is not a program that can be started."), path);
    } else if (!ListablePaths(this, windowTitle(), { path }).isEmpty()) {
        fProgramPathEdit->setText(path);
        fProgramParametersEdit->setFocus();
    }
}

void TProgramsChooserForm::TakeProgram(int row)
{
    fGrid.Columns[pcPath][row] = fProgramPathEdit->text();
    fGrid.Columns[pcParameters][row] = OneLine(fProgramParametersEdit->text());
}

void TProgramsChooserForm::ChangeButtonClick()
{
    if (fProgramPathEdit->text().isEmpty())
        return;
    TakeProgram(fTable->currentRow() + 1);
    ShowGrid();
}
