#pragma once

class TIEBitmap;

// Gives each channel of `target` (ie24RGB, ie32RGB or ie48RGB) the distribution of levels that it has in `reference`
// (ie24RGB), such as a camera's own preview. That is first cropped in place: to the target's shape where it is higher,
// and by its black border. A reference that is all black changes nothing.
void IEMatchColorsTo(TIEBitmap& reference, TIEBitmap& target);
