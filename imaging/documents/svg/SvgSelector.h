// A selector of a style sheet: CSS 2.1, chapter 5, without siblings, attributes and pseudo-classes.
#pragma once

#include "imaging/documents/svg/SvgDocument.h"

#include <QStringList>

#include <optional>

class TIESVGSelector
{
public:
    static std::optional<TIESVGSelector> Read(QStringView text); // nothing for one with more than that

    // What the elements that it can match have in common: "#id", ".class", the name, or "*".
    QString Key() const;
    int Specificity() const;
    // Counts the elements that it looks at down from `comparisons`, and matches none where these are used up.
    bool Matches(const TIESVGNode& node, int64_t& comparisons) const;

private:
    struct TPart
    {
        QString Name = {}; // empty: any
        QString Id = {};
        QStringList Classes = {};
        bool IsParent = false; // of what the part after it matches; else anywhere around that

        bool Read(QStringView text);
        bool Matches(const TIESVGNode& node) const;
    };
    std::vector<TPart> fParts; // the last of the text is the first
};
