// Choosing a scanner or camera, and taking pictures from it. A hub without a source of its own starts with the one
// that the program used last.
#pragma once

class QWidget;
class TZidarUdIO;
class TZidarUdMIO;
struct TIEAcquireParams;

bool SelectAcquireSource(QWidget* window, TIEAcquireParams& params); // false: cancelled

// Ask for the settings, then acquire beside the window with progress and Stop, and say what went wrong. True when a
// picture has arrived; only then is anything changed.
bool Acquire(QWidget* window, TZidarUdIO& io, bool resetParams = true);
bool Acquire(QWidget* window, TZidarUdMIO& io, bool appendAtEnd = false);
