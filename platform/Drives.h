// What the suite relies on, or doesn't, on each kind of drive that people keep photos on. All that differs between them
// stands in the table in Drives.cpp; who works with files asks it.
#pragma once

#include <cstdint>

class QByteArray;
class QString;

struct TDrive // at first a disk
{
    bool IsNetwork = false; // others may work there, of whom nobody tells, and it may not answer
    bool IsOfDesktop = false; // a network place that the desktop has connected, and the system doesn't know
    bool HasOwners = true; // else it gives all files to one user, with the same rights for each
    bool NumbersLast = true; // those of its files stay while it is mounted
    bool LooksUpNames = true; // whenever they are used; else only after their folder was asked about
    bool KeepsNames = true; // refuses a name that is taken, also when it was taken in this very moment
    // Else a file arrives some time after it was closed. An empty one that took a name first would come after what has
    // replaced it, and until then the time of a file isn't sure.
    bool WritesAtOnce = true;
    bool ReplacesOpenFiles = true; // else a file steps aside before another one gets its name (MovingFiles.h)
    bool TellsOfOpenFiles = true; // else it has to be asked by another spelling of the name who has that by now
    bool LocksFolders = true; // also for other computers
    bool TakesAnyPart = false; // of a file that is written; else that is tried with each that has a name from the start
    bool LetsSystemRename = true; // else the desktop's own program does it (MovingByGnome.h)
    // What makes it tell what others have made of a file: a question that forces it, or that the file is opened or even
    // read. Else it may answer from memory, KDE's places for half a minute.
    enum TTruth : uint8_t { Forced, Opened, Read };
    TTruth Truth = Opened;

    // Of the system's own network drives, which this computer may know as they were a moment ago.
    bool RemembersFiles() const { return IsNetwork && NumbersLast; }
    // Whether a file that is replaced may have another name for a moment (MovingFiles.h).
    bool HasFilesAside() const { return !ReplacesOpenFiles || !WritesAtOnce; }
};

const TDrive& DriveOf(int descriptor); // on which a file or folder lies that is open, also if only for questions
// KDE's places call every file gone that is read while their server is away. What is wrong they tell only of a name
// that nobody has heard of.
[[nodiscard]] bool ServerAnswers(int folder);
// Whether it didn't, and does again: a worker waits for that half a minute, unless it is stopped.
[[nodiscard]] bool ServerCameBack(int folder);
// For the user: the system's sentence, but for what clouds call an "Input/output error", since they remember for
// minutes what others have changed or deleted there.
[[nodiscard]] QString WhyFailed(const QString& path, int error);
const TDrive& DriveOfType(const QByteArray& type); // as the system's list of mounts names it
