// What kind of file a name stands for, and its icon in the desktop's theme. Decided by the name alone.
#pragma once

#include <QCollatorSortKey>
#include <QIcon>
#include <QString>

struct TFileType
{
    QString Name; // "JPEG image"
    QString IconName;
    QString GenericIconName;
    QCollatorSortKey Key; // of the name
    bool IsArchive = false;
    bool IsPicture = false; // that the library reads
};

// Lasts as long as the program. Any thread may ask.
const TFileType& FileTypeOf(const QString& fileName, bool isFolder);

// What the file `name` is to be called when somebody has typed another name for it. A picture or film keeps its
// extension where that has none, since lists would hide it. Empty: nothing but an extension was typed.
QString WithExtensionOf(const QString& name, QString typed);

// On the window thread only.
const QIcon& FileTypeIcon(const TFileType& type);
void ForgetFileTypeIcons(); // the icon theme has changed
