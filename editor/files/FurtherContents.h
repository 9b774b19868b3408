// What a file holds beside its picture that is lost when another takes its place.
#pragma once

#include <QStringList>

class TMDIChild;

// For the user. `edited` has the file's own picture as it is now; nullptr: another one replaces it.
QStringList FurtherContents(const QString& path, int fileType, const TMDIChild* edited);
