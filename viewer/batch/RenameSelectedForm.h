// Renames many files by a mask. The inputs stay from one opening to the next.
#pragma once

#include "viewer/batch/NameBuilder.h"
#include "viewer/batch/SelectedFilesForm.h"

class QLineEdit;
class QMenu;
class QSpinBox;
class QTreeView;
class TRenameRows;
class TStatusPanel;

class TRenameSelectedForm : public TSelectedFilesForm
{
    Q_OBJECT
public:
    explicit TRenameSelectedForm(QWidget* parent);

    QStringList Execute(const QList<TFile>& files); // answers the former paths of those that were renamed

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    QLayout* MakeInputs();
    QMenu* MakeInsertMenu();
    void SetEditing(bool editing) override;
    void ShowPaths(const QStringList& paths) override;
    TNameMask Mask() const;
    bool IsStartNumberValid() const;
    void InputChange();
    void ShowExample();
    void ArmGo(); // the user has looked at the new names
    void SetArmed(bool armed);
    void GoAndRenameClick();

    TStatusPanel* fExampleFileName;
    QLineEdit* fMaskEdit;
    QLineEdit* fStartNumberEdit;
    QSpinBox* fDigitCount;
    QPushButton* fInsertButton;
    QPushButton* fGoAndRename;
    TRenameRows* fRows;
    QTreeView* fFileList;
};
