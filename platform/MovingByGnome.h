// GNOME's file manager connects WebDAV servers, as those of Nextcloud. Each rename by the system keeps a connection
// there, and after some thirty no program gets any further. GNOME's own program "gio" keeps none. It answers 0 or the
// system's error: EXDEV for another folder, ENOPKG where the program isn't installed, ENOTNAM for a name that it
// doesn't take.
#pragma once

#include "platform/MovingFiles.h"

// Without replacing anything. The system knows the file by another number then.
int RenameByGnome(int folder, const char* name, int newFolder, const char* newName);

// The server copies the new file over the old one, whose name is never missing: a program may be killed here. Until
// that is done, the new one is whole under the name of a backup, as "photo.jpg~".
int ReplaceByGnome(int folder, const char* name, int newFolder, const char* newName, const TIsMeant& isMeant);
