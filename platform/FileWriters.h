// Other programs that are still writing to a file, as while photos are copied from a card. Whoever replaces or removes
// it now cuts it off for good.
#pragma once

#include "platform/FileId.h"

#include <QLatin1String>

class QByteArray;
class TOpenFolder;
struct stat;

inline constexpr QLatin1String StillWritten("Another program is still writing this file.");

struct TLook
{
    int Handle = -1; // for the caller, as of OpenToAsk
    TFileId Id;
};

// Waits for their end: some seconds in all for each file, and never on the window's thread. False where they go on, or
// the work was stopped. `look`: what was found, unless another file may have got the name since; network drives take
// long to answer once more.
[[nodiscard]] bool IEAwaitWriters(const TOpenFolder& folder, const QByteArray& name, TLook* look = nullptr);
// Whoever only reads it asks this before: it spares most files the question, and those that are just kept open.
[[nodiscard]] bool IEMayBeIncomplete(const struct stat& file);
void IENoteWritten(const TFileStamp& file); // by this program, which doesn't wait for itself
