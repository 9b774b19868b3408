// Masks with "*" and "?", and lists of them. Case never counts.
#pragma once

#include <QStringList>

// A "?" after a "*" or at the end needs no character.
bool WildcardMatch(QStringView text, QStringView mask);

// For the name of a file: one without an extension also fits "name.*" and "*.".
bool NameFitsMask(QStringView name, QStringView mask);

// The trimmed pieces, without empty ones and repeats. A delimiter between double quotes doesn't cut; the quotes stay.
QStringList SplitDelimitedList(QStringView text, QChar delimiter, Qt::CaseSensitivity repeats = Qt::CaseInsensitive);
