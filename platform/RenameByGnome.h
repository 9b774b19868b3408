// GNOME's file manager connects WebDAV servers, as those of Nextcloud. Each rename by the system keeps a connection
// there, and after some thirty no program gets any further. GNOME's own program "gio" keeps none.
#pragma once

// Within one folder and without replacing anything. 0 or the system's error: EXDEV for another folder, ENOPKG where the
// program isn't installed. The system knows the file by another number then.
int RenameByGnome(int folder, const char* name, int newFolder, const char* newName);
