// What a new copy of a file takes over from it beside the content. Both do what the file system allows, with open
// files.
#pragma once

struct stat;

void IECopyAttributes(int from, int to); // the tags that desktops keep with a file
void IECopyAccess(int from, const struct stat& old, int to); // owner, mode and access list
// Instead, for a new one in a folder where a group works together: that may do what the original allows it, whatever
// the system takes from new files.
void IEShareWithGroup(const struct stat& original, int folder, int to);
