// The menu "OpenWith1": "OpenWithProgram1" to "OpenWithProgram9", and "ChooseExternalPrograms1".
#pragma once

#include "controls/commands/Commands.h"

class TSelectedFiles;
struct TOpenWithOptions;

void AddOpenWithCommands(TCommands& commands, const TSelectedFiles& files, TOpenWithOptions& items,
    const TCondition& possible = Always); // besides that an image is selected

// With the program of row 1 to 9, or with the desktop's where the row has none. Throws when it can't be started.
void OpenWithExternalProgram(QWidget& window, int row, const QString& path);
