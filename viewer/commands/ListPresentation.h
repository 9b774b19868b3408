// How the thumbnail list presents a folder: the menus ChangeView1, SortAscending1 and SortDescending1, and for its bar
// SortAscending, SortDescending, ThumbSizeButton and ReloadThumbnail1.
#pragma once

class TBrowsingPanes;
class TCommands;

void AddListPresentationCommands(TCommands& commands, TBrowsingPanes& panes);
