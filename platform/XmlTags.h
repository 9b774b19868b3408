// Qt's XML reader compares each attribute with all others of its tag: a file of a megabyte would take it a minute.
#pragma once

#include <QStringView>

inline bool HasEndlessTag(QStringView xml)
{
    constexpr int MostAttributes = 3000;
    int attributes = 0;
    bool isInTag = false;
    for (qsizetype at = 0; at < xml.size(); ++at) {
        const QChar c = xml[at];
        if (!isInTag || c == u'<' || c == u'>') {
            isInTag = c == u'<';
            attributes = 0;
        } else if (c == u'=' && ++attributes > MostAttributes) {
            return true;
        } else if (c == u'"' || c == u'\'') {
            const qsizetype end = xml.indexOf(c, at + 1);
            at = end < 0 ? xml.size() : end;
        }
    }
    return false;
}
