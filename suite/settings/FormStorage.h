// Size, place and state of a window between runs.
#pragma once

#include <QRect>
#include <QString>

class QScreen;
class QWidget;
class TIniStore;

// Wayland does it instead, and tells a program only on which monitor a window is. There it can choose that of a full
// screen, and no other place.
bool PlacesWindows();
void ShowFullScreenOn(QScreen& monitor, QWidget& window);
void LeaveFullScreen(QWidget& window, Qt::WindowStates state);

void SaveForm(const QWidget& window, TIniStore& store, const QString& section);
// Before the window is first shown. A place outside all screens is brought back; without a stored one nothing changes.
bool RestoreForm(QWidget& window, TIniStore& store, const QString& section);

// Of a restored window: its geometry, or the one that it goes back to from maximised or full screen, on the same
// monitor.
QRect NormalPlace(const QWidget& window);

// The place itself, unless it lies on a monitor that is gone: then the nearest that can be seen whole.
QRect ReachablePlace(const QRect& window);
