// What Qt's windows lack: letters and an order of Tab for their buttons, dialogs that are no larger than their screen
// and begin on their first field each time, groups that leave Enter to them, and file dialogs that take typed paths,
// know the trash, and close though a volume doesn't answer.
#pragma once

class QObject;

void PrepareControl(QObject& control); // when it is shown
