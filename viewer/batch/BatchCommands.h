// The commands that work on the metadata of many files.
#pragma once

#include <QStringList>

#include <functional>

class TCommands;
class TSelectedFiles;

using TSelectOnly = std::function<void(const QStringList& paths)>; // those that failed, for another try

// "SetImageInfo1" and "GenerateImageInfotoCSV1". The latter takes the selection, or `exported` where that is given.
void AddInfoCommands(TCommands& commands, TSelectedFiles& files, const TSelectOnly& selectOnly = {},
    std::function<QStringList()> exported = {});
void AddRenameSelectedCommand(
    TCommands& commands, TSelectedFiles& files, const TSelectOnly& selectOnly); // "RenameSelected1"
