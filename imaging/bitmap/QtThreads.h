#pragma once

#include <functional>

// Qt shares large fills and conversions among the threads of its global pool, and waits for ever for one that the
// system can't start. This starts them all, to stay; fewer where there is little room. Raises "Not enough memory for
// the image" where there is none.
void IEStartThreadsOfQt();

// Qt also shares fills of more than one opaque colour, in batches of a few rows, and each waits for several threads:
// that takes ten times as long as the fill alone. It doesn't share what one of its own threads does. There this works,
// if one is free, while the caller waits.
void IEWorkUnshared(const std::function<void()>& work);
