// Other programs that are still writing to a file, as while photos are copied from a card. Whoever replaces or removes
// it now cuts it off for good.
#pragma once

#include <QLatin1String>

class QByteArray;
class TOpenFolder;
struct TFileStamp;

inline constexpr QLatin1String StillWritten("Another program is still writing this file.");

// Waits for their end: some seconds in all for each file, and never on the window's thread. False where they go on, or
// the work was stopped.
[[nodiscard]] bool IEAwaitWriters(const TOpenFolder& folder, const QByteArray& name);
void IENoteWritten(const TFileStamp& file); // by this program, which doesn't wait for itself
