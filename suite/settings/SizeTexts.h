// Sizes of files as texts, and small text routines of the windows.
#pragma once

#include <QLocale>

enum TSizeFormatType : uint8_t { sfByte, sfKB, sfMB, sfGB, sfAuto };

qint64 SizeInKBRoundedUp(qint64 size);
// "1,024 KB"; decimals from MB on. As the user's locale writes it, or for names and lists as the one given.
QString FormatFileSize(TSizeFormatType format, int decimals, qint64 size, const QLocale& locale = QLocale());
inline const QLocale LocaleOfLists(QLocale::English, QLocale::UnitedStates);
QString GetFileSizeText(const QString& fileName); // in bytes; "-1" when there is no such file

// The first `length` characters, whatever their case.
int CompareTextPrefix(const QString& a, const QString& b, int length);
// What stands between separator number n - 2 and number n - 1; empty when there is no separator n - 1.
QString GetDelimitedField(const QString& text, QChar separator, int n);
QString StripQuotes(const QString& text); // one enclosing pair of either kind
