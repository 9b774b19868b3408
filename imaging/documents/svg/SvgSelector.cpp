#include "imaging/documents/svg/SvgSelector.h"

#include <algorithm>

namespace {

constexpr qsizetype LongestClassList = 1000;
constexpr size_t MostParts = 31; // one bit for each

bool IsOfName(QChar c)
{
    return c.isLetterOrNumber() || c == u'-' || c == u'_' || c.unicode() >= 0x80;
}

} // namespace

// "rect", "*", "g.wide.red", "#sun".
bool TIESVGSelector::TPart::Read(QStringView text)
{
    for (qsizetype at = 0; at < text.size();) {
        const QChar mark = text[at];
        const bool hasMark = mark == u'.' || mark == u'#';
        const qsizetype first = at += hasMark;
        while (at < text.size() && IsOfName(text[at]))
            ++at;
        const QString word = text.sliced(first, at - first).toString();
        if (!hasMark && first == 0 && mark == u'*')
            ++at;
        else if (word.isEmpty())
            return false;
        else if (mark == u'.')
            Classes += word;
        else
            (mark == u'#' ? Id : Name) = word;
    }
    return true;
}

bool TIESVGSelector::TPart::Matches(const TIESVGNode& node) const
{
    if ((!Name.isEmpty() && node.Name != Name) || (!Id.isEmpty() && node.Attribute(u"id") != Id))
        return false;
    const QStringView classes = Classes.isEmpty() ? QStringView() : node.Attribute(u"class").left(LongestClassList);
    return std::ranges::all_of(Classes, [classes](const QString& wanted) {
        for (const QStringView word : classes.tokenize(u' ', Qt::SkipEmptyParts))
            if (word == wanted)
                return true;
        return false;
    });
}

std::optional<TIESVGSelector> TIESVGSelector::Read(QStringView text)
{
    TIESVGSelector selector;
    for (qsizetype at = 0; at < text.size();) {
        const qsizetype first = at;
        while (at < text.size() && !IESVGIsBlank(text[at]) && text[at] != u'>')
            ++at;
        TPart part;
        if (at == first || !part.Read(text.sliced(first, at - first)))
            return {};
        while (at < text.size() && (IESVGIsBlank(text[at]) || (text[at] == u'>' && !part.IsParent)))
            part.IsParent |= text[at++] == u'>';
        selector.fParts.insert(selector.fParts.begin(), std::move(part));
        if (selector.fParts.size() > MostParts)
            return {};
    }
    if (selector.fParts.empty() || selector.fParts[0].IsParent)
        return {};
    return selector;
}

QString TIESVGSelector::Key() const
{
    const TPart& last = fParts[0];
    if (!last.Id.isEmpty())
        return u'#' + last.Id;
    if (!last.Classes.isEmpty())
        return u'.' + last.Classes[0];
    return last.Name.isEmpty() ? QStringLiteral("*") : last.Name;
}

int TIESVGSelector::Specificity() const
{
    int specificity = 0;
    for (const TPart& part : fParts)
        specificity += 10000 * !part.Id.isEmpty() + 100 * int(part.Classes.size()) + !part.Name.isEmpty();
    return specificity;
}

bool TIESVGSelector::Matches(const TIESVGNode& node, int64_t& comparisons) const
{
    if (--comparisons < 0 || !fParts[0].Matches(node))
        return false;
    uint32_t wanted = 1 << 1; // a bit for each part that could match the next element around
    const uint32_t all = 1u << fParts.size();
    for (const TIESVGNode* around = node.Parent; around && wanted < all; around = around->Parent) {
        uint32_t next = 0;
        for (size_t i = 1; i < fParts.size(); ++i) {
            if (!(wanted >> i & 1))
                continue;
            if (--comparisons < 0)
                return false;
            if (!fParts[i].IsParent)
                next |= 1u << i;
            if (fParts[i].Matches(*around))
                next |= 2u << i;
        }
        wanted = next;
    }
    return wanted >= all;
}
