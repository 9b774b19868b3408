// O'Gorman's kFill filter against salt-and-pepper noise: a core is filled when the ring around it says so.
#pragma once

class TIEBitmap;

// For ie1g, and for ie8g, which becomes black and white. Passes that fill with black and with white take turns, black
// first. `k` is the side of the largest window, 3 to 6. The outermost pixels stay as they are.
void IEKFill(TIEBitmap& bitmap, bool checkConnectivity, bool strictBlackFill, int iterations, int k, bool invertImage);
