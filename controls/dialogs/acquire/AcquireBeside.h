// Acquiring on a worker, while the window shows the progress and offers Stop. Pages arrive on the window thread.
#pragma once

#include "imaging/io/acquire/Acquire.h"

class QWidget;

TIEAcquirer AcquirerBeside(QWidget* window);
void ShowAcquireFailure(QWidget* window, const QString& reason); // nothing without a reason: the user has stopped it
