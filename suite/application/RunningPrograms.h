#pragma once

#include <QString>

// By the name of its file, "Editor", whatever its folder. Only the user's own programs can be seen.
bool IsProgramRunning(const QString& name);
