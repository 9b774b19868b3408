// Gives the keys to another window of the program that has them, also to one that was minimised on Wayland. There,
// GNOME asks since when the program has them, and Qt names the last click.
#pragma once

#include <QByteArray>

class QWidget;
class QWindow;

// The variable through which Wayland's programs hand on the leave to come to the front. Qt takes it from there.
inline constexpr char ActivationToken[] = "XDG_ACTIVATION_TOKEN";
QByteArray LeaveForNextProgram(); // that is started now; empty elsewhere

void FollowWaylandKeys(); // from the start
void FollowKeysOfX();
void Activate(QWidget& window);
void GoOnBehind(QWindow& closing); // in the window that it belongs to; not for X
