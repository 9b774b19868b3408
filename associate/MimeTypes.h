// The MIME types of extensions. Follows the Shared MIME-info Database of freedesktop.org.
#pragma once

#include <QHash>
#include <QStringList>

class TMimeTypes
{
public:
    TMimeTypes(); // reads what the system knows

    // Its types of images for them, aliases included, and one of our own for each extension that it has none for.
    QStringList Of(const QStringList& extensions) const;
    // From now on it knows our own types of these extensions, and no others.
    void TeachSystem(const QStringList& extensions) const;

private:
    QMultiHash<QString, QString> fKnown;
};
