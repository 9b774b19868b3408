#pragma once

#include <QString>

// A program's path as it begins the value of "Exec" in a desktop entry.
QString DesktopCommand(const QString& executable);
QString ProgramIconFile(const QString& program);
