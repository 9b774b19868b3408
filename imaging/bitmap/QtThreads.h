#pragma once

// Qt shares large fills and conversions among the threads of its global pool, and waits for ever for one that the
// system can't start. This starts them all, to stay. Raises "Not enough memory for the image" where there is no room
// for them.
void IEStartThreadsOfQt();
