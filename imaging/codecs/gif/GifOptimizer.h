#pragma once

#include <QString>

#include <atomic>

// Writes an animation that shows the same pictures, with each frame cut down to where it differs from the one before.
// Throws EIEException with the reason; the target is then as it was, as after a stop.
void OptimizeAnimatedGif(const QString& sourceFile, const QString& targetFile, std::atomic<bool>* stop = nullptr);
