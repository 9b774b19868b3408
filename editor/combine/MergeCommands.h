#pragma once

class TEditorFrame;

// "Merge1", "VisualCompare1" and "VisualCompare2": two open images become one.
void AddMergeCommands(TEditorFrame& frame);
