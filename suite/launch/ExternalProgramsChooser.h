// The window in which the user sets up the outside programs of the "Open With" menu.
#pragma once

#include "suite/launch/ProgramsChooser.h"

inline const QString ExternalProgramsFile = QStringLiteral("ExternalProgramConfigs.ini");

class TExternalProgramsChooserForm : public TProgramsChooserForm
{
    Q_OBJECT
public:
    explicit TExternalProgramsChooserForm(QWidget* parent);

    static QString Placeholder(int row); // the name in a row without a program

private:
    void TakeProgram(int row) override;
    void ClearAllButtonClick();
};

TExternalProgramsChooserForm& GetExternalProgramsChooserForm(QWidget& window); // made on first use
