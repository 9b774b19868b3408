// A text without the blanks and control characters at its ends.
#pragma once

#include <QStringView>

inline QStringView TrimmedBlanks(QStringView text)
{
    while (!text.isEmpty() && text.front() <= u' ')
        text = text.sliced(1);
    while (!text.isEmpty() && text.back() <= u' ')
        text.chop(1);
    return text;
}
