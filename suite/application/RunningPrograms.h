#pragma once

#include <QString>

// By the name of its file, "Editor", whatever its folder. Only those count that have the same settings folder.
bool IsProgramRunning(const QString& name);
