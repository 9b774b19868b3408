// What leads out of the program: the other programs, help, options, printer, scanner and the tray icon.
#pragma once

class TEditorFrame;

void AddLaunchCommands(TEditorFrame& frame);
