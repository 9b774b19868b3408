// What concerns the documents as windows, and their history.
#pragma once

class TEditorFrame;

void AddUndoCommands(TEditorFrame& frame); // "Undo1" and "Redo1", which name their step
void AddWindowCommands(TEditorFrame& frame);
