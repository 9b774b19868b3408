// Numbers and dates as people type or paste them.
#pragma once

#include <QString>

// In the characters that toInt() and toDouble() read: the digits of every script are 0 to 9, its decimal separator is
// ".", and the invisible marks of direction are gone. A comma stays one, since what it means is the caller's to say.
QString InPlainDigits(const QString& typed);
