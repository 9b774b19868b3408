// What a screen reader learns of a frame grid: it is a list of its frames, each named by its texts.
#pragma once

#include <QAccessible>

class TZidarUdMView;

QAccessibleInterface* MakeAccessibleFrameGrid(const QString& className, QObject* object); // a factory for QAccessible
void TellSelectedFrame(TZidarUdMView& grid);
