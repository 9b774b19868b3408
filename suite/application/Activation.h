// Gives the keys to another window of the program that has them, also to one that was minimised on Wayland. There,
// GNOME asks since when the program has them, and Qt names the last click.
#pragma once

class QWidget;

void FollowWaylandKeys(); // from the start
void FollowKeysOfX();
void Activate(QWidget& window);
