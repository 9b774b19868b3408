// The menu "RatingColorLabels1": the twelve commands that mark the selected files, and "ShowRatingColorLabels1".
#pragma once

#include "controls/commands/Commands.h"

class TCheckOption;
class TSelectedFiles;

// The twelve need a picture selected, and `enabled`. `files` hears of the change through FilesChanged.
void AddMarkCommands(
    TCommands& commands, TSelectedFiles& files, TCheckOption& show, const TCondition& enabled = Always);

// The twelve alone, for any selection. "Uncolored" writes `noLabel` as the comment.
void AddMarkCommands(TCommands& commands, TSelectedFiles& files, const QString& noLabel, const TCondition& enabled);
