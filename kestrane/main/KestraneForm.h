// The main window: a tab for each program.
#pragma once

#include "controls/commands/Commands.h"
#include "suite/program/Program.h"

class TKestraneForm : public TProgramForm
{
    Q_OBJECT
public:
    TKestraneForm();

    void Start(const QStringList& arguments) override;
    void SaveSettings() override;

private:
    void MakeMenus();

    TCommands fCommands { *this };
};
