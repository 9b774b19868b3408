// What a search is asked to find, as the pages stood when it began.
#pragma once

#include "search/rules/Rules.h"
#include "suite/finder/FindFile.h"

struct TSearchOptions;

struct TSearchRequest
{
    TSearchCriteria Criteria;
    bool ImagesOnly = true;
    TRules Rules; // only for pictures
    QStringList Remarks = {}; // for the user, where nothing is found

    QList<int> RestrictingPages() const; // by their place in the window
    void ApplyTo(TFindFile& finder) const;
};

TSearchRequest SearchRequestOf(const TSearchOptions& options);
