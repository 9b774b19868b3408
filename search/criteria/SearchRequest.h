// What a search is asked to find, as the pages stood when it began.
#pragma once

#include "search/options/Options.h"
#include "search/rules/Rules.h"
#include "suite/finder/FindFile.h"

struct TSearchRequest
{
    TSearchCriteria Criteria;
    bool ImagesOnly = true;
    TRules Rules; // only for pictures
    QStringList Remarks = {}; // for the user, beside what is found
    QStringList Advice = {}; // for the user, where nothing is found

    QList<int> RestrictingPages() const; // by their place in the window
    void ApplyTo(TFindFile& finder) const;
};

QString RuleValueOf(const TRuleOptions::TRow& row); // as the rule has it; empty for a date that isn't understood
TSearchRequest SearchRequestOf(const TSearchOptions& options);
