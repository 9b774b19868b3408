// What a new copy of a file takes over from it beside the content. Both do what the file system allows, with open
// files.
#pragma once

struct stat;

void IECopyAttributes(int from, int to); // the tags that desktops keep with a file
void IECopyAccess(int from, const struct stat& old, int to); // owner, mode and access list
