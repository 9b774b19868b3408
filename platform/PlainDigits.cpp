#include "platform/PlainDigits.h"

#include <QList>

QString InPlainDigits(const QString& typed)
{
    constexpr uint ArabicPoint = 0x066B, ArabicComma = 0x060C, Minus = 0x2212;
    QString plain;
    for (const uint letter : typed.toUcs4())
        if (const QChar::Category kind = QChar::category(letter); kind == QChar::Number_DecimalDigit)
            plain += QChar(u'0' + QChar::digitValue(letter));
        else if (letter == ArabicPoint)
            plain += u'.';
        else if (letter == ArabicComma)
            plain += u',';
        else if (letter == Minus)
            plain += u'-';
        else if (kind != QChar::Other_Format)
            plain += QChar::fromUcs4(letter);
    return plain;
}
