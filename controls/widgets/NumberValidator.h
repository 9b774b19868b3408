// For a text field with numbers, whose text is read through InPlainDigits. The pattern is for what that gives.
#pragma once

#include "platform/PlainDigits.h"

#include <QRegularExpressionValidator>

struct TNumberValidator : QRegularExpressionValidator
{
    TNumberValidator(const char* pattern, QObject* parent)
        : QRegularExpressionValidator(QRegularExpression(pattern), parent)
    { }

    State validate(QString& input, int& cursor) const override
    {
        QString plain = InPlainDigits(input);
        return QRegularExpressionValidator::validate(plain, cursor);
    }
};
