// The three retouch buttons with their menus of modes, the clone button, and the menu "Brush1" for their properties.
#pragma once

class TEditorFrame;
class TLayerCommands;

void AddBrushCommands(TEditorFrame& frame, TLayerCommands& layers);
