#pragma once

// Qt shares large fills and conversions among the threads of its global pool, and waits for ever for one that the
// system can't start. This starts them all, to stay; fewer where there is little room. Raises "Not enough memory for
// the image" where there is none.
void IEStartThreadsOfQt();
