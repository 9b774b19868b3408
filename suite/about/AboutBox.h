// Tells the name and version of the running program, which it takes from the application.
#pragma once

#include "controls/commands/Commands.h"

#include <QDialog>

inline const QString WholeVersionNumber = QStringLiteral("6.20.1");

class TAboutBox : public QDialog
{
    Q_OBJECT
public:
    explicit TAboutBox(QWidget* parent);
};

TAboutBox& GetAboutBox(QWidget& window); // made on first use

// The menu "Help1": "CheckforUpdates1" where there is a site for it, "ViewerHelp1" and "About1".
void AddHelpMenu(TCommands& commands);
