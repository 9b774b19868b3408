// What a screen reader says at once. Costs nothing while none listens.
#pragma once

class QString;
class QWidget;

void ReadOut(QWidget& window, const QString& text); // wherever the keys are
