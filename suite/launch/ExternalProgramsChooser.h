// The window in which the user sets up the outside programs of the "Open With" menu. Any close saves them.
#pragma once

#include "controls/commands/Commands.h"
#include "suite/launch/ProgramGrid.h"

#include <QDialog>

class QLineEdit;
class QPushButton;
class QTableWidget;

class TExternalProgramsChooserForm : public QDialog
{
    Q_OBJECT
public:
    explicit TExternalProgramsChooserForm(QWidget* parent);

    // As the file has them now, since all programs of the suite share it; while it can't be written, as they were
    // chosen.
    const TProgramGrid& Programs();
    static QString Placeholder(int row); // the name in a row without a program

    void done(int result) override;

protected:
    void showEvent(QShowEvent* event) override;

private:
    void MakeLayout();
    void ShowGrid();
    void StringGrid1SelectCell();
    void BrowseButtonClick();
    void ChangeButtonClick();
    void ClearAllButtonClick();

    TCommands fCommands;
    TProgramGrid fGrid;
    bool fUnsaved = false;
    QTableWidget* fStringGrid1; // without the row of the headers
    QLineEdit *fProgramPathEdit, *fProgramParametersEdit;
};

TExternalProgramsChooserForm& GetExternalProgramsChooserForm(QWidget& window); // made on first use
