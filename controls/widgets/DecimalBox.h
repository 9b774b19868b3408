// A field for a number with decimals. Both "5,2" and "5.2" are five and a fifth, whatever the locale; Qt would take one
// of them for 52.
#pragma once

#include <QDoubleSpinBox>

class TDecimalBox : public QDoubleSpinBox
{
public:
    using QDoubleSpinBox::QDoubleSpinBox;

protected:
    QValidator::State validate(QString& input, int& cursor) const override
    {
        const QString point = locale().decimalPoint(), other = point == "," ? "." : ",";
        if (!input.contains(point))
            input.replace(other, point);
        return input.contains(other) ? QValidator::Invalid : QDoubleSpinBox::validate(input, cursor);
    }
};
