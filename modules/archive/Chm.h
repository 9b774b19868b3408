// Compiled help files, through CHMLib.
#pragma once

#include "imaging/io/sources/ArchiveModule.h"

// The stream stands at its start.
bool IsChm(QIODevice& stream);
std::unique_ptr<TIEArchiveWalk> WalkThroughChm(QIODevice& stream);
