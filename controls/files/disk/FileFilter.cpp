#include "controls/files/disk/FileFilter.h"

TFileFilter::TFileFilter(const QString& patterns)
    : fActive(true)
{
    static const QRegularExpression between("[|;,\\s]+"), extension("^(\\*?\\.)?([^*?.]+)$");
    for (const QString& pattern : patterns.toUpper().split(between, Qt::SkipEmptyParts)) {
        if (const auto match = extension.match(pattern); match.hasMatch())
            fExtensions += '.' + match.captured(2);
        else if (pattern == "*" || pattern == "*.*")
            fActive = false;
        else
            fNames += QRegularExpression(
                QRegularExpression::wildcardToRegularExpression(pattern), QRegularExpression::CaseInsensitiveOption);
    }
}

bool TFileFilter::Allows(const QString& fileName) const
{
    const qsizetype dot = fileName.lastIndexOf(u'.');
    return !fActive || (dot >= 0 && fExtensions.contains(fileName.sliced(dot).toUpper()))
        || std::ranges::any_of(fNames, [&](const QRegularExpression& name) { return name.match(fileName).hasMatch(); });
}
