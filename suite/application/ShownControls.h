// What a window needs to be used without a mouse: letters and an order of Tab for its buttons, and paths that are typed
// into a file dialog.
#pragma once

class QObject;

void PrepareForKeys(QObject& control); // when it is shown
