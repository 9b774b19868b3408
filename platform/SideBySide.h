// Many small tasks of background work, such as one for each file, on all cores.
#pragma once

#include "platform/BackgroundWork.h"

// Calls `each` with the numbers below `count`, reports the progress, and begins no more once the work is stopped. An
// exception ends them all and is thrown again here.
void RunSideBySide(TWorker& worker, qsizetype count, const std::function<void(qsizetype index)>& each);
