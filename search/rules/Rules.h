// Rules about the metadata of a picture: a field, an operator and a value.
#pragma once

#include <QStringList>

#include <vector>

class TIOParams;

enum TRuleOperator : int8_t {
    roNone = -1, // never holds
    roContains,
    roNotContaining,
    roIs,
    roStartsWith,
    roEndsWith,
    roAtLeast,
    roAtMost
};

// In the order whose numbers the settings store.
const QStringList& RuleFieldLabels();
QStringList RuleOperatorTexts();

struct TRule
{
    int Field;
    TRuleOperator Operator;
    QString Value; // of a date as TypedDateDigits has it

    // For one of several keywords. ">=" and "<=" don't hold where either side is no number. Of a date no more digits
    // count than Value has: "202607" stands for the whole month.
    bool HoldsFor(const TIOParams& params) const;

private:
    bool HoldsForText(const QString& text) const;
    bool HoldsForDate(const QString& text) const;
};

struct TRules
{
    std::vector<TRule> Rows;
    size_t Needed = 0; // so many of them must hold

    bool HoldFor(const QByteArray& nativePath) const; // reads no pixels; from any thread
};
