// A modal window and the one that it blocks are minimised and come back together: alone, that one would look dead. Who
// closes a window goes on in the one behind it.
#pragma once

class QApplication;

void KeepModalWindowsInSight(QApplication& application);
