// Many small tasks of background work, such as one for each file, on all cores.
#pragma once

#include "platform/BackgroundWork.h"

// Calls `each` with the numbers below `count`, reports the progress, and begins no more once the work is stopped. An
// exception ends them all and is thrown again here. One that finds the disk full may have met only what the others were
// writing: it is called again when they have ended, alone.
void RunSideBySide(TWorker& worker, qsizetype count, const std::function<void(qsizetype index)>& each);
