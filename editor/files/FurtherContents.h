// What a file holds beside its picture that no edited one can take over.
#pragma once

#include <QStringList>

QStringList FurtherContents(const QString& path, int fileType); // for the user
