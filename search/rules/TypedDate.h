// Dates and times in the usual ways to write one, in the user's language or in plain English.
#pragma once

#include <QDateTime>

inline const QDate FirstTypedDate(1000, 1, 1); // what has fewer digits is no year
QDate TypedDate(const QString& text); // invalid where the text is none
QTime TypedTime(const QString& text); // as in "15:30", "3.30 pm" or "15 Uhr"
// As in "20260715", only the first where "2026:7" stands for a month, and more where a time follows. With `anyPart`
// other numbers count too, such as the last two digits, behind a colon where they may be a time: "20:07" is no year.
// Empty where the text isn't understood.
QString TypedDateDigits(const QString& text, bool anyPart);
// "3/5/2024" is the 5th of March or the 3rd of May. What depends on the language is answered as in "2024:03:05".
QString SameInEveryLanguage(const QString& text);
