// Long work with a window that shows how far it is and can stop it. It takes no keys. Work that ends soon shows none.
// An exception in the work ends it with a message, and Stop with a note; whoever knows what was done by then tells it.
#pragma once

#include "platform/BackgroundWork.h"

class QWidget;

// Returns at once, and `window` stays usable. `done` follows when the progress window has gone, however the work
// ended. When `window` is destroyed first, the work is stopped and waited for, and `done` never runs.
void RunWithProgress(
    QWidget* window, const QString& title, TBackgroundWork::TWork work, std::function<void()> done = {});

// Returns when the work has ended, which may therefore use the caller's variables. Meanwhile windows are painted but
// take no input. False when it was stopped or failed. The end of the program stops it, unless it must be finished.
enum TAtEnd : uint8_t { StopAtEnd, FinishAtEnd };
[[nodiscard]] bool WaitWithProgress(
    QWidget* window, const QString& title, TBackgroundWork::TWork work, TAtEnd atEnd = StopAtEnd);

bool LongWorkRunning(); // it would end with the program
