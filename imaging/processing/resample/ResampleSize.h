#pragma once

// Turns a wanted size into a real one. -1: in proportion to the other side; 0: as it is. Two negative values stay as
// they are, and mean no size. With `maintainAspectRatio` the image is fitted into the size, enlarged if need be.
void IEResolveResampleSize(int& newWidth, int& newHeight, int origWidth, int origHeight, bool maintainAspectRatio);
