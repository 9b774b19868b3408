// What somebody types in several keys: letters with accents, Korean syllables, Japanese and Chinese words. Until it is
// whole, Qt shows it only in the field.
#pragma once

class QApplication;
class QWidget;

void KeepComposedText(QApplication& application); // when the keys go elsewhere
void PrepareComposing(QWidget& control); // when it is shown
