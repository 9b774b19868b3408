// The commands that hand the selected files, or their folder, to another program.
#pragma once

#include "controls/commands/Commands.h"

class TSelectedFiles;

// Those named, of "Carrowby1", "Editor1", "FileSearch1", "PanoptraViewer1" and "Kestrane1". Where its program is
// missing now, each of the first three is hidden and the others are disabled.
void AddLaunchCommands(TCommands& commands, const TSelectedFiles& files, const TCommandNames& names);

void AddMailCommand(TCommands& commands, const TSelectedFiles& files); // "EmailSelected1"

// Opens a new message with the files. What can't be attached is named first.
void SendFilesByMail(QWidget& window, const QStringList& paths);
