// Gives the keys to another window of the program that has them, also to one that was minimised on Wayland.
#pragma once

#include <QByteArray>

class QWindow;
struct wl_surface;

// The variable through which Wayland's programs hand on the leave to come to the front. Qt takes it from there.
inline constexpr char ActivationToken[] = "XDG_ACTIVATION_TOKEN";
QByteArray LeaveOfDesktop(); // for whom the program in use wants there; empty elsewhere

wl_surface* SurfaceOf(QWindow& window); // on Wayland, once it is shown

void PrepareActivation(); // from the start
void Activate(QWindow& window);
