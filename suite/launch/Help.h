// The help, and the suite's places on the net.
#pragma once

#include "controls/commands/Commands.h"

// Settings of the build. What needs an empty one isn't offered.
QString WebAddress(); // ends with "/"
QString SupportAddress();
QString MapAddress(); // a position is appended

void ViewerHelp1Click(QWidget& window); // the page beside the programs, else the one on the net
void AddHelpCommand(TCommands& commands); // "ViewerHelp1", for every window that answers F1
