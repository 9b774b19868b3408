// The columns of a file list between runs.
#pragma once

#include <QString>

class TFileList;
class TIniStore;

void SaveColumnStates(const TFileList& list, TIniStore& store, const QString& section, bool quoted = false);
// Does nothing when the section is missing, damaged, or made for other columns.
void LoadColumnStates(TFileList& list, TIniStore& store, const QString& section);
