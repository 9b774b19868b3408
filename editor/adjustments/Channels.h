#pragma once

class TEditorFrame;

// "GetHSVchannels1", "GetRGBchannels1" and the menu "SwapChannels1".
void AddChannelCommands(TEditorFrame& frame);
