#pragma once

#include "editor/capture/Desktop.h"

// Over a connection of its own; without a name, to the display of the session. Throws when there is none.
std::unique_ptr<TDesktop> MakeX11Desktop(const char* display = nullptr);
QList<QRect> X11Monitors(); // of the session
