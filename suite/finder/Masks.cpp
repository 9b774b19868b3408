#include "suite/finder/Masks.h"

#include "platform/ComposedText.h"
#include "platform/TrimmedBlanks.h"
#include "suite/finder/CaseTables.h"

namespace {

qsizetype AfterWildcards(QStringView mask, qsizetype at)
{
    while (at < mask.size() && (mask[at] == u'*' || mask[at] == u'?'))
        at++;
    return at;
}

// Only the last "*" is ever tried again, which keeps the work within the product of the two lengths.
bool Fits(QStringView text, QStringView mask)
{
    const auto& lower = FileContentsCaseTables().WideLower;
    qsizetype t = 0, m = 0, afterStar = -1, retryAt = 0;
    while (t < text.size()) {
        char16_t wanted = m < mask.size() ? mask[m].unicode() : u'\0';
        if (wanted == u'*') {
            afterStar = m = AfterWildcards(mask, m);
            retryAt = t;
            if (m == mask.size())
                return true;
        } else if (m < mask.size() && (wanted == u'?' || lower[wanted] == lower[text[t].unicode()])) {
            t++;
            m++;
        } else if (afterStar >= 0) {
            m = afterStar;
            t = ++retryAt;
        } else {
            return false;
        }
    }
    return AfterWildcards(mask, m) == mask.size();
}

bool MayHoldMarks(QStringView text)
{
    return std::ranges::any_of(text, [](QChar c) { return c >= u'\u0300'; });
}

} // namespace

bool WildcardMatch(QStringView text, QStringView mask)
{
    return Fits(text, mask)
        || ((MayHoldMarks(text) || MayHoldMarks(mask)) && Fits(Composed(text.toString()), Composed(mask.toString())));
}

bool NameFitsMask(QStringView name, QStringView mask)
{
    if (mask == u"*.*" || WildcardMatch(name, mask))
        return true;
    bool mayLackExtension = mask.endsWith(u'.') || mask.endsWith(u'*') || mask.endsWith(u'?');
    return mayLackExtension && !name.contains(u'.') && WildcardMatch(QString(name.toString() + u'.'), mask);
}

QStringList SplitDelimitedList(QStringView text, QChar delimiter, Qt::CaseSensitivity repeats)
{
    QStringList pieces;
    qsizetype start = 0;
    for (qsizetype at = 0; at <= text.size(); at++) {
        if (at < text.size() && text[at] == u'"') {
            at = std::max(at, text.indexOf(u'"', at + 1));
        } else if (at == text.size() || text[at] == delimiter) {
            QStringView piece = TrimmedBlanks(text.mid(start, at - start));
            if (!piece.isEmpty() && !pieces.contains(piece, repeats))
                pieces.append(piece.toString());
            start = at + 1;
        }
    }
    return pieces;
}
