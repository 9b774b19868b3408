// What hands the shown picture to other programs and places, and marks it.
#pragma once

class TCommands;
class TShow;
struct TCarrowbyOptions;

// "Editor1", "Search1", "Kestrane1", "OpenFileExplorerHere1", "SendTo1" and the menus "OpenWith1" and
// "RatingColorLabels1".
void AddImageCommands(TCommands& commands, TShow& show, TCarrowbyOptions& options);
