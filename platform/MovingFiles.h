// Files get other names and replace each other, as each kind of drive allows it (Drives.h).
#pragma once

#include "platform/FileId.h"

#include <QByteArray>

#include <functional>

// Moves a file or folder without ever replacing another one. Answers 0 or the system's error, EEXIST for a taken name.
int MoveWithoutReplacing(int folder, const char* name, int newFolder, const char* newName); // in open folders
// Only this very file, if one is given. ESTALE where another one has its name; that one stays, also when it has got the
// name in this very moment.
int MoveWithoutReplacing(int folder, const char* name, int newFolder, const char* newName, const TFileId& id);
int MoveWithoutReplacing(const QByteArray& from, const QByteArray& to, const TFileId& id = {});

// Moves a file to the place of another one, which goes. `isMeant` has the last word on that one, by the name that it
// has then: ESTALE where it is another by now, which stays. Also after any other failure, the old one is as it was. On
// some network drives it steps aside for a moment, as "photo.jpg~". Where any program has it open, Linux refuses the
// new one its name there, and would delete the old one nevertheless; and only then do they tell which file it is.
using TIsMeant = std::function<bool(const char* name)>;
// Clouds tell that late, too, but there it goes back before it is replaced. Some delete it on their server before they
// move another one there, which may fail: with `stepsAside` it stays aside until then.
int MoveReplacing(
    int folder, const char* name, int newFolder, const char* newName, const TIsMeant& isMeant, bool stepsAside = false);
// Deletes a file. Nothing brings it back, so one that is known steps aside first: another one may get its name in this
// very moment, and clouds tell only then what others have saved there. ESTALE: it isn't meant any more, and stays.
int RemoveMeant(int folder, const char* name, const TFileId& id, const TIsMeant& isMeant);
// "photo.jpg" of "photo.jpg~" and "photo.jpg~k3f9qa", which it may be called meanwhile; else empty.
QByteArray NameBeforeAside(const QByteArray& name);
// For whoever misses a file there: whether it has only been aside, and is back.
bool AwaitReplaced(const QString& path);
