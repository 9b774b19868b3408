// Dates as the user's language writes them in short, but with the whole year: 1923 isn't 2023.
#pragma once

#include <QDateTime>
#include <QLocale>

inline QString WithWholeYear(QString format)
{
    return format.contains("yyyy") ? format : format.replace("yy", "yyyy");
}

inline QString ShownDateFormat()
{
    return WithWholeYear(QLocale().dateFormat(QLocale::ShortFormat));
}

inline QString ShownDateTime(const QDateTime& time)
{
    return QLocale().toString(time, WithWholeYear(QLocale().dateTimeFormat(QLocale::ShortFormat)));
}
