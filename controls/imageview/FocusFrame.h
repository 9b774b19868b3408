// A frame around a view that has the focus, for windows in which other things may have it.
#pragma once

class TZidarUdView;

void ShowFocusOf(TZidarUdView& view, bool onlyByKeyboard = false); // only when Tab has led to it
