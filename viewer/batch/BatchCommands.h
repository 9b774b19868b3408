// The commands that work on the metadata of many files.
#pragma once

#include <QStringList>

#include <functional>

class TCommands;
class TSelectedFiles;

// "SetImageInfo1" and "GenerateImageInfotoCSV1". The latter takes the selection, or `exported` where that is given.
void AddInfoCommands(TCommands& commands, TSelectedFiles& files, std::function<QStringList()> exported = {});
void AddRenameSelectedCommand(TCommands& commands, TSelectedFiles& files); // "RenameSelected1"
