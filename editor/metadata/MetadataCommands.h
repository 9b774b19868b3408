// The menus "Metadata1" and "RatingColorLabels1". Their commands change the JPEG file of the active document at once,
// and the records of the documents that show this file follow, so that a later save doesn't bring the old data back.
#pragma once

class TEditorFrame;

void AddMetadataCommands(TEditorFrame& frame); // after the file commands, whose two switches stand in the menu
