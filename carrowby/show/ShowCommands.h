// The commands that run a show, step through it and turn its picture.
#pragma once

#include "controls/commands/Commands.h"

class QToolBar;
class TCheckOption;
class TShow;
struct TCarrowbyOptions;

void AddShowCommands(TCommands& commands, TShow& show, TCarrowbyOptions& options);

// The command of the option's name, which bears its tick.
void AddOptionCommand(TCommands& commands, TCheckOption& option, const TCondition& enabled = Always);

// Previous, start, stop and next. The captions of the outer two tell the direction: previous and next while the show
// goes forward, then the same while it goes backward.
void AddShowButtons(QToolBar& bar, TCommands& commands, const TShow& show, const QStringList& captions);
