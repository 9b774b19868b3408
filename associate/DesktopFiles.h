// Reading and writing the files that tell a desktop of programs and types. A failure throws std::runtime_error.
#pragma once

#include <QString>

QByteArray ReadDesktopFile(const QString& path); // empty when there is none
// An empty content removes the file. True: it was another before.
bool WriteDesktopFile(const QString& path, const QByteArray& content);
