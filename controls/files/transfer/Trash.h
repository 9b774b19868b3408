// The desktop's trash, after the FreeDesktop.org Trash specification 1.0. Qt's own function leaves the path in its
// record unescaped, so that a name with "%" or a line break can't be restored.
#pragma once

#include "platform/FileId.h"

class TFilesToCome;
class TOpenFolder;

constexpr int NoTrashHere = -1;

// Of a link, the link itself. `path` has no links before its last name, which lies in the open folder. Answers 0,
// NoTrashHere or the system's error, ESTALE where another file than `id` has the name by now; from any thread.
// `command` tells those before it that still need the file.
[[nodiscard]] int MoveToTrash(
    const TOpenFolder& folder, const QString& path, const TFileId& id, const TFilesToCome& command);
[[nodiscard]] bool IsThrownOut(const TFileId& id); // by this program, so that nobody misses it
