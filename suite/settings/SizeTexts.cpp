#include "suite/settings/SizeTexts.h"

#include <QFileInfo>

qint64 SizeInKBRoundedUp(qint64 size)
{
    return size / 1024 + (size % 1024 != 0);
}

QString FormatFileSize(TSizeFormatType format, int decimals, qint64 size, const QLocale& locale)
{
    static const char* const Units[] = { " bytes", " KB", " MB", " GB", " TB" };
    constexpr int LastUnit = 4;
    int unit = format;
    double value = format == sfByte ? double(size) : double(SizeInKBRoundedUp(size));
    if (format == sfAuto)
        for (unit = 1; value > 1024 && unit < LastUnit; ++unit)
            value /= 1024;
    else
        for (int i = 1; i < unit; ++i)
            value /= 1024;
    return locale.toString(value, 'f', unit >= 2 ? decimals : 0) + QLatin1String(Units[unit]);
}

QString GetFileSizeText(const QString& fileName)
{
    const QFileInfo file(fileName);
    return QString::number(file.exists() ? file.size() : -1);
}

int CompareTextPrefix(const QString& a, const QString& b, int length)
{
    return QString::compare(a.left(length), b.left(length), Qt::CaseInsensitive);
}

QString GetDelimitedField(const QString& text, QChar separator, int n)
{
    qsizetype begin = 0;
    for (int field = 2;; ++field) {
        const qsizetype end = text.indexOf(separator, begin);
        if (end < 0)
            return {};
        if (field >= n)
            return text.mid(begin, end - begin);
        begin = end + 1;
    }
}

QString StripQuotes(const QString& text)
{
    const bool quoted =
        text.size() > 1 && text.front() == text.back() && (text.front() == u'\'' || text.front() == u'"');
    return quoted ? text.mid(1, text.size() - 2) : text;
}
