// The looks that a user can choose for the suite's windows.
#pragma once

#include <QColor>
#include <QStringList>

QStringList StyleNames(); // the first follows the desktop

// For all windows of the program, with fitting icons. Cheapest before the first one is made.
void SetStyle(int index);
bool StyleFollowsDesktop(); // then the user's own colours count
