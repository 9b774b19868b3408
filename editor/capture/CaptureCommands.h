#pragma once

class TEditorFrame;

// The menus "Capture1" and "CapturePopupMenu": each capture becomes a new document.
void AddCaptureCommands(TEditorFrame& frame);
