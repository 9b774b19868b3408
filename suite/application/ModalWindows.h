// A modal window and the one that it blocks are minimised and come back together: alone, that one would look dead.
#pragma once

class QApplication;

void KeepModalWindowsInSight(QApplication& application);
