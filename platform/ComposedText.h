// Other systems write "ä" into names as an "a" and a mark, and "한" as three letters. Nobody types them so.
#pragma once

#include <QString>

inline QString Composed(const QString& text)
{
    return text.normalized(QString::NormalizationForm_C);
}
