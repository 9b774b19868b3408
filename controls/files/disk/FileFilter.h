// Which files a list shows: patterns such as "*.JPG|*.PNG", compared with the whole extension.
#pragma once

#include <QSet>
#include <QString>

class TFileFilter
{
public:
    TFileFilter() = default; // shows everything
    explicit TFileFilter(const QString& patterns); // an empty text shows folders only

    bool Allows(const QString& fileName) const;

private:
    bool fActive = false;
    bool fWithStar = false;
    QSet<QString> fPatterns;
};
