// The commands that work on files in the view that has the focus, and those that select them.
#pragma once

class TBrowsingPanes;
class TCommands;

void AddFileCommands(TCommands& commands, TBrowsingPanes& panes);
