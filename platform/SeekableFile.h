// Some network drives, as FTP folders, let an open file be read only from its start to its end.
#pragma once

#include "platform/FileId.h"

class QFile;

// There the open file is exchanged for a private copy of it. False when it can't be read to its end. Whoever only looks
// at the file may share the copy that somebody has made within half a minute, since each one is fetched through the
// network; whoever writes it anew may not.
enum TIECopyOfFile : uint8_t { iecOwn, iecShared };
[[nodiscard]] bool IEMakeSeekable(QFile& file, TIECopyOfFile copy = iecOwn);

// Of the file that was opened, not of its copy.
[[nodiscard]] TFileStamp IEStampOfOpened(const QFile& file, TFileId* id = nullptr);
