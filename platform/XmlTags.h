// Qt's XML reader compares each attribute with all others of its tag: a file of a megabyte would take it a minute.
#pragma once

#include <QStringView>

#include <algorithm>
#include <utility>

inline bool HasEndlessTag(QStringView xml)
{
    constexpr int MostAttributes = 3000;
    constexpr std::pair<QStringView, QStringView> NoTags[] = { // which may hold any quotes
        { u"<!--", u"-->" }, { u"<![CDATA[", u"]]>" }, { u"<?", u"?>" }
    };
    for (qsizetype at = 0; (at = xml.indexOf(u'<', at)) >= 0;) {
        const auto* const other = std::ranges::find_if(
            NoTags, [start = xml.sliced(at)](const auto& each) { return start.startsWith(each.first); });
        if (other != std::end(NoTags)) {
            at = xml.indexOf(other->second, at + other->first.size());
            if (at < 0)
                return false;
            continue;
        }
        int attributes = 0;
        for (++at; at < xml.size() && xml[at] != u'<' && xml[at] != u'>'; ++at) {
            if (xml[at] == u'=' && ++attributes > MostAttributes)
                return true;
            if (xml[at] == u'"' || xml[at] == u'\'')
                at = xml.indexOf(xml[at], at + 1);
            if (at < 0)
                return false;
        }
    }
    return false;
}
