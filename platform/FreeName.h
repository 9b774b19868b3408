// Names for new files. Between the look whether a name is free and the taking of it somebody else may take it, so who
// takes one replaces nothing, and tries the next where that fails.
#pragma once

#include "platform/FileId.h"

#include <QByteArray>

#include <functional>

#include <fcntl.h>

// "photo (2).jpg", "photo (3).jpg" ...: one that doesn't exist. Beside a path, or in an open folder.
QByteArray FreeName(const QByteArray& name, int folder = AT_FDCWD);

// A number from `first` on whose name is free. Among n taken ones it asks for about log n.
int FreeNumber(int first, const std::function<bool(int number)>& isTaken);

// For the user, where a file couldn't get this name. Cards and network drives refuse some characters, and may say
// that there is no such file.
QString WhyNotNamed(const QString& path, int error);

bool IsWindowsShare(int folder); // also one that the desktop has connected

// Moves a file or folder without ever replacing another one. Answers 0 or the system's error, EEXIST for a taken name.
int MoveWithoutReplacing(const QByteArray& from, const QByteArray& to);
int MoveWithoutReplacing(int folder, const char* name, int newFolder, const char* newName); // in open folders
// Only this very file, if one is given. ESTALE where another one has its name; that one stays, also when it has got the
// name in this very moment.
int MoveWithoutReplacing(int folder, const char* name, int newFolder, const char* newName, const TFileId& id);

// Moves a file to the place of another one, which goes. `isMeant` has the last word on that one, by the name that it
// has then: ESTALE where it is another by now, which stays. Also after any other failure, the old one is as it was. On
// Windows shares it steps aside for a moment, as "photo.jpg~". Where any program has it open, Linux refuses the new one
// its name there, and would delete the old one nevertheless; and only then does the drive tell which file it is.
using TIsMeant = std::function<bool(const char* name)>;
int MoveReplacing(int folder, const char* name, int newFolder, const char* newName, const TIsMeant& isMeant);
// For whoever misses a file there: whether it has only been aside, and is back.
bool AwaitReplaced(const QString& path);
