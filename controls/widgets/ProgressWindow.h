// Long work that shows how far it is, and can be stopped. Work that ends soon shows nothing. An exception in the work
// ends it with a message, and Stop with a note; whoever knows what was done by then tells it.
#pragma once

#include "platform/BackgroundWork.h"

class QWidget;
class TWorkLine;

// Returns at once, and `window` stays usable. `done` follows however the work ended. When `window` is destroyed first,
// the work is stopped, and `done` never runs; the end of the program waits for it. So it takes what it needs by value.
// The line in the bar lives as long as the work.
// Without a window it is work of a moment that a key has asked for, as rating the file on the screen: it shows no
// progress, and the end of the program waits for it and its `done`.
TWorkLine* RunWithProgress(
    QWidget* window, const QString& title, TBackgroundWork::TWork work, std::function<void()> done = {});

// Returns when the work has ended, which may therefore use the caller's variables. Meanwhile windows are painted but
// take no input. False when it was stopped or failed. The end of the program stops it, unless it must be finished.
enum TAtEnd : uint8_t { StopAtEnd, FinishAtEnd };
[[nodiscard]] bool WaitWithProgress(
    QWidget* window, const QString& title, TBackgroundWork::TWork work, TAtEnd atEnd = StopAtEnd);

bool LongWorkRunning(); // it would end with its window
bool QuietWorkRunning(); // it has none
void FinishQuietWork(); // when the windows have gone; shows its progress; Stop ends the waiting
