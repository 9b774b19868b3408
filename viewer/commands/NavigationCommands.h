// The commands that move through folders, tabs and panes.
#pragma once

class QToolBar;
class TBrowsingPanes;
class TCommands;
class TPreview;

void AddNavigationCommands(TCommands& commands, TBrowsingPanes& panes, TPreview& preview);

// Back and Forward in the bar list the history when they are held, or pressed with Shift.
void AddHistoryMenus(TCommands& commands, QToolBar& bar, TBrowsingPanes& panes);
