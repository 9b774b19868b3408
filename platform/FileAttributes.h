// What a new copy of a file takes over from it beside the content. Both do what the file system allows.
#pragma once

#include <QByteArray>

struct stat;

void IECopyAttributes(const QByteArray& from, int to); // the tags that desktops keep with a file
void IECopyAccess(const QByteArray& from, const struct stat& old, int to); // owner, mode and access list
