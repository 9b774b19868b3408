// The properties of the selected layers, or of the current one. The view shows each change at once; OK makes one undo
// entry of them all.
#pragma once

class TZidarUdView;

bool ShowLayerPropertiesDialog(TZidarUdView& view); // true: something has changed
