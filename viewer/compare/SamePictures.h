#pragma once

#include <QString>

class TWorker;

// Whether two files hold the same: each frame or page, all bits of its colours as their profile says, transparency and
// delays. `upright`: as their orientation says too. False also when one can't be read, or the work was stopped.
bool HoldSamePictures(const QString& first, const QString& second, bool upright, const TWorker& worker);
