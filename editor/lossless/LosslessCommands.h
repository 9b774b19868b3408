#pragma once

class TEditorFrame;

// "LosslessTransform1" and "OptimizeGIFImage1", which work on the file of the active document.
void AddLosslessCommands(TEditorFrame& frame);
