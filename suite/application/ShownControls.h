// What Qt's windows lack: letters and an order of Tab for their buttons, dialogs no larger than their screen, groups
// that leave Enter to them, and file dialogs that take typed paths and close though a volume doesn't answer.
#pragma once

class QObject;

void PrepareControl(QObject& control); // when it is shown
