// What a screen reader says at once. Costs nothing while none listens.
#pragma once

class QString;
class QWidget;

void ReadOut(QWidget& window, const QString& text); // wherever the keys are
// For what a widget shows now, as the next picture: who has the keys there hears it.
void SetSpokenName(QWidget& widget, const QString& name);
