// The tab of one program: its list of profiles, and the four things to do with them.
#pragma once

#include "kestrane/profiles/ProfileStore.h"

#include <QGroupBox>

class QComboBox;
class QLineEdit;
class QPushButton;

class TProfilePage : public QGroupBox
{
    Q_OBJECT
public:
    explicit TProfilePage(const TProfiledProgram& program);

private:
    QPushButton* AddButton(
        const char* name, const QString& caption, const QString& hint, void (TProfilePage::*click)());
    void ReadList();
    void WriteList() const;
    void SetCaption(const QString& caption);
    void SetCurrentProfile(const QString& name);
    bool IsProgramClosed();
    bool Ask(const QString& question, const QString& subject);

    void ComboBoxChange();
    void SaveButtonClick();
    void LoadButtonClick();
    void DeleteButtonClick();
    void CurrentConfigResetButtonClick();

    const TProfiledProgram& fProgram;
    const TProfileStore fStore;
    QString fCaption;
    QComboBox* fComboBox;
    QLineEdit* fEdit;
    QPushButton *fLoadButton, *fSaveButton, *fResetButton, *fDeleteButton;
};
