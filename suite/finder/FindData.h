// What the finder knows of one entry of a folder: its times, its size, and its attribute bits as DOS and SMB number
// them.
#pragma once

#include "platform/FileId.h"

#include <QDateTime>
#include <QString>

enum TFileAttribute : quint32 {
    faReadonly = 0x1, // nobody may write
    faHidden = 0x2, // the name starts with a dot
    faSystem = 0x4, // as the extended attribute "user.DOSATTRIB" says
    faDirectory = 0x10,
    faArchive = 0x20, // the same; without that attribute every file has it
    faDevice = 0x40,
    faNormal = 0x80,
    faTemporary = 0x100,
    faSparseFile = 0x200,
    faReparsePoint = 0x400, // a symbolic link
    faCompressed = 0x800,
    faOffline = 0x1000,
    faNotContentIndexed = 0x2000,
    faEncrypted = 0x4000,
    faVirtual = 0x10000
};

using TFileTime = qint64; // milliseconds since 1970, UTC
using TDateTime = double; // local days since 30 December 1899, with the time of day as the fraction

TDateTime FileTimeToLocalDateTime(TFileTime time);
TDateTime EncodeDateTime(QDate date, QTime time); // an invalid one of the two counts as 0

struct TFindData
{
    QString Name;
    QByteArray NativePath; // opens the file also where its path isn't UTF-8
    quint32 Attributes = 0;
    TFileId Id = {}; // of a link its own
    qint64 Size = 0;
    TFileTime Created = 0; // the time of the last change where the file system doesn't keep this one
    TFileTime Modified = 0;
    TFileTime Accessed = 0;
};

// Fills in the rest for Name and NativePath. A link is described by what it leads to. False when the entry has gone.
[[nodiscard]] bool ReadFindData(TFindData& data);
