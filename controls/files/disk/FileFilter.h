// Which files a list shows, by their whole extensions: "*.JPG|*.PNG", or as people write it, "*.jpg; *.png" or "jpg
// png".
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
    QSet<QString> fExtensions; // ".JPG"
};
