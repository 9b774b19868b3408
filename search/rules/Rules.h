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
    QString Value;

    bool HoldsFor(const TIOParams& params) const; // ">=" and "<=" don't where either side is no number
};

struct TRules
{
    std::vector<TRule> Rows;
    size_t Needed = 0; // so many of them must hold

    bool HoldFor(const QByteArray& nativePath) const; // reads no pixels; from any thread
};
