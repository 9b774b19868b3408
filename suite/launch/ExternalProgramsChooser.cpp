#include "suite/launch/ExternalProgramsChooser.h"

#include "controls/commands/Messages.h"
#include "suite/application/OwnedWindow.h"
#include "suite/launch/Help.h"
#include "suite/launch/PathList.h"
#include "suite/options/OptionsWindow.h"
#include "suite/settings/SettingsFolders.h"

#include <QAbstractFileIconProvider>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QHeaderView>
#include <QLineEdit>
#include <QPushButton>
#include <QTableWidget>
#include <QVBoxLayout>

namespace {

QString GridFile()
{
    return SettingsFile("ExternalProgramConfigs.ini");
}

void FillNames(TProgramGrid& grid)
{
    grid.Columns[pcName][0] = "Program Name";
    grid.Columns[pcPath][0] = "Path";
    grid.Columns[pcParameters][0] = "Parameters";
    for (int row = 1; row <= TOpenWithOptions::Count; ++row)
        grid.Columns[pcName][row] = TExternalProgramsChooserForm::Placeholder(row);
}

TProgramGrid StoredGrid()
{
    TProgramGrid grid { QList<QStringList>(pcParameters + 1, QStringList(TOpenWithOptions::Count + 1, QString())) };
    FillNames(grid);
    if (LoadGridFromFile(grid, GridFile()) && grid.Columns[pcName][0].isEmpty())
        FillNames(grid);
    return grid;
}

QLineEdit* MakeEdit(const char* name, const QString& hint)
{
    auto* edit = new QLineEdit;
    edit->setObjectName(name);
    edit->setToolTip(hint);
    edit->setPlaceholderText(hint);
    return edit;
}

// The usual one looks into every file, of which a folder of programs has thousands.
class TPlainIcons : public QAbstractFileIconProvider
{
public:
    using QAbstractFileIconProvider::icon;
    QIcon icon(const QFileInfo& file) const override { return file.isDir() ? fFolder : fProgram; }
    QString type(const QFileInfo& file) const override
    {
        return file.isDir() ? QObject::tr("Folder") : QObject::tr("File");
    }

private:
    const QIcon fFolder = QIcon::fromTheme("folder"), fProgram = QIcon::fromTheme("application-x-executable");
};

QString AskForProgram(QWidget* window, const QString& before)
{
    TPlainIcons icons;
    QFileDialog dialog(window, QObject::tr("Browse Program"), QDir::homePath(), QObject::tr("Program File (*)"));
    dialog.setFileMode(QFileDialog::ExistingFile);
    dialog.setOption(QFileDialog::DontResolveSymlinks); // a link outlives an update, and may choose what a program does
    dialog.setIconProvider(&icons);
    dialog.setDirectory(before.isEmpty() ? "/usr/bin" : QFileInfo(before).path());
    return dialog.exec() ? dialog.selectedFiles().value(0) : QString();
}

} // namespace

TExternalProgramsChooserForm::TExternalProgramsChooserForm(QWidget* parent)
    : QDialog(parent)
    , fCommands(*this)
    , fStringGrid1(new QTableWidget)
    , fProgramPathEdit(MakeEdit("ProgramPathEdit", tr("Program Path")))
    , fProgramParametersEdit(MakeEdit("ProgramParametersEdit", tr("Parameters for Program")))
{
    setWindowTitle(tr("External Programs Chooser"));
    AddHelpCommand(fCommands);
    fProgramPathEdit->setReadOnly(true);
    fStringGrid1->setObjectName("StringGrid1");
    fStringGrid1->setSelectionBehavior(QAbstractItemView::SelectRows);
    fStringGrid1->setSelectionMode(QAbstractItemView::SingleSelection);
    fStringGrid1->setEditTriggers(QAbstractItemView::NoEditTriggers);
    fStringGrid1->setTabKeyNavigation(false);
    fStringGrid1->setWordWrap(false);
    fStringGrid1->setTextElideMode(Qt::ElideMiddle);
    fStringGrid1->verticalHeader()->hide();
    fStringGrid1->verticalHeader()->setDefaultSectionSize(fontMetrics().height() + 8);
    fStringGrid1->setColumnCount(pcParameters + 1);
    fStringGrid1->setColumnWidth(pcName, 200);
    fStringGrid1->setColumnWidth(pcPath, 400);
    fStringGrid1->horizontalHeader()->setStretchLastSection(true);
    fStringGrid1->horizontalHeader()->setHighlightSections(false);
    fStringGrid1->horizontalHeader()->setDefaultAlignment(Qt::AlignLeft);
    connect(
        fStringGrid1, &QTableWidget::currentCellChanged, this, &TExternalProgramsChooserForm::StringGrid1SelectCell);
    connect(fStringGrid1, &QTableWidget::doubleClicked, this, &TExternalProgramsChooserForm::BrowseButtonClick);
    MakeLayout();
}

void TExternalProgramsChooserForm::MakeLayout()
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

    auto* buttons = new QDialogButtonBox;
    buttons->addButton(
        MakeButton("ClearAllButton", tr("Clear All"), [this] { ClearAllButtonClick(); }), QDialogButtonBox::ResetRole);
    buttons->addButton(apply, QDialogButtonBox::ApplyRole);

    auto* layout = new QVBoxLayout(this);
    layout->addWidget(fStringGrid1, 1);
    layout->addWidget(chosen);
    layout->addWidget(buttons);
    resize(840, 390);
}

QString TExternalProgramsChooserForm::Placeholder(int row)
{
    return QString::number(row) + '.';
}

const TProgramGrid& TExternalProgramsChooserForm::Programs()
{
    if (!fUnsaved)
        fGrid = StoredGrid();
    return fGrid;
}

void TExternalProgramsChooserForm::showEvent(QShowEvent* event)
{
    Programs();
    fUnsaved = true;
    ShowGrid();
    QDialog::showEvent(event);
}

void TExternalProgramsChooserForm::done(int result)
{
    if (result == Accepted) // a program that was browsed for isn't lost for want of "Change"
        ChangeButtonClick();
    QString error;
    fUnsaved = !SaveGridToFile(fGrid, GridFile(), &error);
    if (fUnsaved)
        ShowWarning(this, windowTitle(), tr("The programs could not be saved. They hold until this one ends."), error);
    QDialog::done(result);
}

void TExternalProgramsChooserForm::ShowGrid()
{
    fStringGrid1->setColumnCount(fGrid.ColCount());
    fStringGrid1->setRowCount(fGrid.RowCount() - 1);
    for (int column = 0; column < fGrid.ColCount(); ++column) {
        fStringGrid1->setHorizontalHeaderItem(column, new QTableWidgetItem(fGrid.Columns[column][0]));
        for (int row = 1; row < fGrid.RowCount(); ++row)
            fStringGrid1->setItem(row - 1, column, new QTableWidgetItem(fGrid.Columns[column][row]));
    }
    fStringGrid1->setCurrentCell(std::max(0, fStringGrid1->currentRow()), pcName);
    StringGrid1SelectCell();
}

void TExternalProgramsChooserForm::StringGrid1SelectCell()
{
    const int row = std::max(0, fStringGrid1->currentRow()) + 1;
    fProgramPathEdit->setText(fGrid.Columns[pcPath].value(row));
    fProgramParametersEdit->setText(fGrid.Columns[pcParameters].value(row));
}

void TExternalProgramsChooserForm::BrowseButtonClick()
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

void TExternalProgramsChooserForm::ChangeButtonClick()
{
    const QString path = fProgramPathEdit->text(), parameters = OneLine(fProgramParametersEdit->text());
    if (path.isEmpty())
        return;
    const int row = fStringGrid1->currentRow() + 1;
    if (std::exchange(fGrid.Columns[pcPath][row], path) != path) // else it keeps a name that was given in the file
        fGrid.Columns[pcName][row] = FileNameWithoutExtension(path);
    fGrid.Columns[pcParameters][row] = parameters;
    ShowGrid();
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
    FillNames(fGrid);
    for (int row = 1; row <= TOpenWithOptions::Count; ++row)
        fGrid.Columns[pcPath][row] = fGrid.Columns[pcParameters][row] = QString();
    ShowGrid();
}

TExternalProgramsChooserForm& GetExternalProgramsChooserForm(QWidget& window)
{
    return OwnedWindow<TExternalProgramsChooserForm>(window);
}
