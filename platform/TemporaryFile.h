// A file that grows in the folder of its target and is given the target's name when it is complete. Where the file
// system can, it has no name until then: it needs no clearing up, whatever happens to the process, and a watched folder
// sees only the finished file.
#pragma once

#include "platform/MovingFiles.h"

#include <sys/types.h>

class TOpenFolder;

class TTemporaryFile
{
public:
    // Of what is written out and has no other name yet. Nobody else uses it, so that leftovers can be removed.
    static constexpr char Prefix[] = ".torvane-unfinished-";

    TTemporaryFile() = default;
    ~TTemporaryFile(); // what has no name of its own by then is gone
    TTemporaryFile(const TTemporaryFile&) = delete;
    TTemporaryFile& operator=(const TTemporaryFile&) = delete;

    int Create(const TOpenFolder& folder, mode_t mode); // which stays open. A handle for the caller; -1: see errno
    bool HasName() const { return !fName.isEmpty(); } // before the end only on cards and network drives

    // Before the end: 0 where the drive has all that was written. EREMOTEIO where it has refused a part, as a full
    // server does. Nobody writes to it any more.
    [[nodiscard]] int CheckArrived(int handle, qint64 size);
    // Whether it must be closed before the end: where files are sent later, one that gets its name while it is open may
    // become empty when another program reads it then.
    [[nodiscard]] bool EndsClosed(int handle) const;
    // The end: 0 or the system's error, EEXIST for a taken name.
    [[nodiscard]] int TakeName(int handle, const QByteArray& name);
    // Replaces what has the name if that is meant (MovingFiles.h): the look at it comes last, after the preparation.
    [[nodiscard]] int PrepareToReplace(int handle);
    [[nodiscard]] int Replace(const QByteArray& name, const TIsMeant& isMeant);

    // That killed programs left where files need a name. Whoever gives one an old time locks it before.
    static void RemoveLeftovers(const TOpenFolder& folder);

private:
    int fFolder = -1;
    QByteArray fName;
    bool fCanBeRead = true; // while it is open to be written
};
