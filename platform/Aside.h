// While a file is replaced on some network drives, it has another name for a moment, as "photo.jpg~" (MovingFiles.h).
// Where the drive goes away just then, the file comes back when the drive does, if this program still runs.
#pragma once

#include <QString>

#include <functional>

// On a thread of its own, every few seconds, as long as the program runs.
void TryUntilDone(const std::function<bool()>& work);

enum class TWhoIsThere : uint8_t { Unknown, OldFile, NewFile };

// `look` puts the names in order and answers who has `path` now; it is tried until it knows. A worker waits for that
// some minutes, unless it is stopped; any other thread doesn't.
[[nodiscard]] TWhoIsThere AwaitOrder(
    const QByteArray& path, const QByteArray& aside, const std::function<TWhoIsThere()>& look);

// Whether this thread has seen that since it asked last, and the old file is back: what has failed may succeed now.
[[nodiscard]] bool IEDriveCameBack();

// For the user, of a file that still waits for its drive. Empty: it doesn't.
[[nodiscard]] QString WhyAside(const QString& path);
