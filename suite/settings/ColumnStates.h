// The columns of a file list between runs.
#pragma once

#include <QString>

class TFileList;
class TIniStore;
struct TColumnState;

QString ColumnStateText(const TColumnState& column); // "1,0,0,200"
void SaveColumnStates(const TFileList& list, TIniStore& store, const QString& section);
// Does nothing when the section is missing, damaged, or made for other columns.
void LoadColumnStates(TFileList& list, TIniStore& store, const QString& section);
