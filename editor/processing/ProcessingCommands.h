// The commands of the Image menu that have no dialog of their own.
#pragma once

class TEditorFrame;

void AddProcessingCommands(TEditorFrame& frame);
