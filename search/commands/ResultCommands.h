// The commands that select results, work on their files, or hand them to other programs.
#pragma once

#include "controls/commands/Commands.h"

class TResultList;

// Also the menus "SelectPopupMenu1" and "PopupMenuForSearchResult". Most of them wait for `idle`.
void AddResultCommands(TCommands& commands, TResultList& list, const TCondition& idle);
