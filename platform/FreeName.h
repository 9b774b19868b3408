// Names for new files. Between the look whether a name is free and the taking of it somebody else may take it, so who
// takes one replaces nothing (MovingFiles.h), and tries the next where that fails.
#pragma once

#include <QByteArray>
#include <QString>

#include <functional>

#include <fcntl.h>

// "photo (2).jpg", "photo (3).jpg" ...: one that doesn't exist. Beside a path, or in an open folder.
QByteArray FreeName(const QByteArray& name, int folder = AT_FDCWD);

// A number from `first` on whose name is free. Among n taken ones it asks for about log n.
int FreeNumber(int first, const std::function<bool(int number)>& isTaken);

// For the user, where a file couldn't get this name. Cards and network drives refuse some characters, and may say
// that there is no such file.
QString WhyNotNamed(const QString& path, int error);
