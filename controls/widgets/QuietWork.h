// Work of a moment that a key has asked for, as rating or deleting the file on the screen. It counts at once, shows no
// window, and is done beside the others; the end of the program waits for it.
#pragma once

#include "platform/BackgroundWork.h"

class QWidget;

// `done` follows however the work ended. Its window is none when that has gone.
void RunQuietly(
    QWidget* window, const QString& title, TBackgroundWork::TWork work, std::function<void(QWidget* window)> done = {});

bool QuietWorkRunning();
void FinishQuietWork(); // when the windows have gone; shows its progress
