// The help, and the suite's places on the net.
#pragma once

#include "controls/commands/Commands.h"

// Settings of the build; empty unless given.
QString WebAddress(); // ends with "/"
QString SupportAddress();

void ViewerHelp1Click(QWidget& window); // the page beside the programs, else the one on the net
void AddHelpCommand(TCommands& commands); // "ViewerHelp1", for every window that answers F1
