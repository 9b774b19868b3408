// Some network drives, as FTP folders, let an open file be read only from its start to its end.
#pragma once

#include "platform/FileId.h"

#include <functional>

class QFile;

[[nodiscard]] bool IEIsReadOnce(int file);
// Reads such a file in pieces, each of which `take` answers with 0 or an error. Answers that, the system's error, or
// ESTALE where it isn't as long as the drive has told: the connection has broken, or another computer has replaced it.
[[nodiscard]] int IEReadOnce(int file, const std::function<int(const char* piece, qint64 size)>& take);

// There the open file is exchanged for a private copy of it. False when it can't be read to its end.
[[nodiscard]] bool IEMakeSeekable(QFile& file);

// What a thread reads while it has one of these is only looked at, and nothing is written from it: then a copy serves
// that was made within half a minute, since each one is fetched through the network.
class TIEOnlyLooking
{
public:
    TIEOnlyLooking();
    ~TIEOnlyLooking();
    TIEOnlyLooking(const TIEOnlyLooking&) = delete;
    TIEOnlyLooking& operator=(const TIEOnlyLooking&) = delete;
};

// Of the file that was opened, not of its copy.
[[nodiscard]] TFileStamp IEStampOfOpened(const QFile& file, TFileId* id = nullptr);
