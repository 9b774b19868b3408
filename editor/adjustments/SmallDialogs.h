#pragma once

class TEditorFrame;

// "SoftShadows1", "ConverttoBW1" and "Histogram1".
void AddSmallDialogCommands(TEditorFrame& frame);
