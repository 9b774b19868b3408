// A field for a number with decimals. "5,2", "5.2" and "5٫2" are five and a fifth, whatever the locale; Qt would take
// two of them for 52. A minus sign as texts have it counts too.
#pragma once

#include <QDoubleSpinBox>

class TDecimalBox : public QDoubleSpinBox
{
public:
    using QDoubleSpinBox::QDoubleSpinBox;

protected:
    QValidator::State validate(QString& input, int& cursor) const override
    {
        const QString point = locale().decimalPoint();
        for (const QChar typed : QStringView(u".,\u066B"))
            input.replace(typed, point);
        const qsizetype length = input.size();
        input.replace(locale().negativeSign(), "-").replace(u'\u2212', u'-'); // Qt takes no other while it stands alone
        cursor = std::max(cursor - int(length - input.size()), 0); // it may have had a mark of direction before it
        return input.count(point) > 1 ? QValidator::Invalid : QDoubleSpinBox::validate(input, cursor);
    }
};
