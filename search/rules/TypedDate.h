// Dates and times in the usual ways to write one, in the user's language or in plain English.
#pragma once

#include <QDateTime>

inline const QDate FirstTypedDate(1900, 1, 1);
QString ShownDateFormat(); // the user's short one, with the whole year
QDate TypedDate(const QString& text); // invalid where the text is none
QTime TypedTime(const QString& text); // as in "15:30", "3.30 pm" or "15"
QString TypedDateDigits(const QString& text); // as in "20260715"; only the first where "2026:7" stands for a month
