#pragma once

class TEditorFrame;

// "Curves1". Its presets are the files of the folder "Curves" beside the program.
void AddCurvesCommand(TEditorFrame& frame);
