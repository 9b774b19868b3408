// Which files a list shows: "*.JPG|*.PNG", or as people write it, "*.jpg; *.png". These go by the whole extension,
// others by the name: "ph*", "New York*". What is no mask is a part of the name: "beach", "St. Moritz".
#pragma once

#include <QRegularExpression>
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
    QSet<QString> fExtensions; // ".JPG"
    QList<QRegularExpression> fNames;
};
