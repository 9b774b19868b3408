// New, Open, Save As, Close and Exit, and the two switches that say what a save does to the EXIF data.
#pragma once

#include <QString>

class TEditorFrame;
class TMDIChild;

void AddFileCommands(TEditorFrame& frame);

// Asks about each document with unsaved changes, the active one first. False: the user wants to go on working.
// "No" leaves a document changed, since the end of a session can still be called off.
[[nodiscard]] bool AskToSaveAll(TEditorFrame& frame);

// For commands that write to the document's file. When that holds another picture now, the user is told and can save
// the document under another name, which is its file then. False: this didn't happen.
[[nodiscard]] bool KeepsItsFile(TMDIChild& document);

QString ChooseImageFile(TEditorFrame& frame); // in the frame's open dialog; empty: cancelled
