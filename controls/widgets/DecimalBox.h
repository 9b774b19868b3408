// A field for a number with decimals. "5,2", "5.2" and "5٫2" are five and a fifth, whatever the locale; Qt would take
// two of them for 52.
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
        return input.count(point) > 1 ? QValidator::Invalid : QDoubleSpinBox::validate(input, cursor);
    }
};
