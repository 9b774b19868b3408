// Size, softness and strength of a view's brush, and what else its kind has.
#pragma once

class TZidarUdView;

void ShowBrushPropertiesDialog(TZidarUdView& view); // of the brush in use; nothing happens with another tool
