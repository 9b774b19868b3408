#include "controls/files/disk/FileFilter.h"

#include <QStringList>

TFileFilter::TFileFilter(const QString& patterns)
    : fActive(true)
    , fWithStar(patterns.startsWith(QLatin1Char('*')))
{
    if (patterns.isEmpty())
        return;
    const QStringList parts = patterns.toUpper().split(QLatin1Char('|'));
    fPatterns = QSet<QString>(parts.begin(), parts.end());
}

bool TFileFilter::Allows(const QString& fileName) const
{
    if (!fActive)
        return true;
    qsizetype dot = fileName.lastIndexOf(QLatin1Char('.'));
    QString key = dot < 0 ? QString() : fileName.mid(dot).toUpper();
    return fPatterns.contains(fWithStar ? QLatin1Char('*') + key : key);
}
