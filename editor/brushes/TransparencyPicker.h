// The tool "Pick Transparency Color": every pixel of the background that has the picked colour becomes transparent.
#pragma once

class TEditorFrame;

void AddTransparencyPicker(TEditorFrame& frame);
