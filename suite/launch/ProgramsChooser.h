// A window with a grid of outside programs and their parameters. Any close saves what was changed.
#pragma once

#include "controls/commands/Commands.h"
#include "suite/launch/ProgramGrid.h"

#include <QDialog>

class QDialogButtonBox;
class QLineEdit;
class QPushButton;
class QTableWidget;

class TProgramsChooserForm : public QDialog
{
    Q_OBJECT
public:
    // As the file has them now, since other programs of the suite write it too; while it can't be written, as they
    // were chosen.
    const TProgramGrid& Programs();

    void done(int result) override;

protected:
    // The file is in the settings folder; `names` is the first column, from its header on.
    TProgramsChooserForm(QWidget* parent, const QString& fileName, const QStringList& names);

    void showEvent(QShowEvent* event) override;
    virtual void TakeProgram(int row); // from the two edits
    void AddButton(QPushButton* button);
    void FillNames();
    void ShowGrid();

    TProgramGrid fGrid;
    QLineEdit *fProgramPathEdit, *fProgramParametersEdit;

private:
    void MakeLayout();
    void CellChosen();
    void BrowseButtonClick();
    void ChangeButtonClick();

    TCommands fCommands;
    const QString fFileName;
    const QStringList fNames;
    QList<QStringList> fSaved; // empty while the file can't be written
    bool fUnsaved = false;
    QTableWidget* fTable; // without the row of the headers
    QDialogButtonBox* fButtons;
};
