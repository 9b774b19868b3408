// Connects and disconnects network places through the desktop's "gio mount".
#pragma once

class TBrowsingPanes;

void MapNetworkDrive(TBrowsingPanes& panes); // and browses there
void DisconnectNetworkDrive(TBrowsingPanes& panes);
