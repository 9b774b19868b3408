#include "controls/files/disk/FileFilter.h"

#include <QRegularExpression>

TFileFilter::TFileFilter(const QString& patterns)
    : fActive(true)
{
    static const QRegularExpression between("[|;,\\s]+");
    for (const QString& pattern : patterns.toUpper().split(between, Qt::SkipEmptyParts)) {
        if (pattern.startsWith(u'*'))
            fExtensions += pattern.sliced(1);
        else
            fExtensions += pattern.startsWith(u'.') ? pattern : u'.' + pattern;
    }
}

bool TFileFilter::Allows(const QString& fileName) const
{
    const qsizetype dot = fileName.lastIndexOf(u'.');
    return !fActive || fExtensions.contains(dot < 0 ? QString() : fileName.sliced(dot).toUpper());
}
