// New, Open, Save As, Close and Exit, and the two switches that say what a save does to the EXIF data.
#pragma once

#include <QString>

class TEditorFrame;

void AddFileCommands(TEditorFrame& frame);

// Asks about each document with unsaved changes, the active one first. False: the user wants to go on working.
// "No" leaves a document changed, since the end of a session can still be called off.
[[nodiscard]] bool AskToSaveAll(TEditorFrame& frame);

QString ChooseImageFile(TEditorFrame& frame); // in the frame's open dialog; empty: cancelled
