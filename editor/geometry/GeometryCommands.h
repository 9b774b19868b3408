#pragma once

class TEditorFrame;

// "Rotate1", "Resize1" and "Resample1", which ask for their numbers.
void AddGeometryCommands(TEditorFrame& frame);
