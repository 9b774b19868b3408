// One file or folder as the lists show it.
#pragma once

#include "platform/FileId.h"

#include <QCollatorSortKey>
#include <QDateTime>
#include <QSize>
#include <QString>

#include <memory>
#include <optional>
#include <vector>

struct TFileType;

// What only the picture itself tells. Read on a worker, when a list first shows or sorts by it.
struct TPictureFacts
{
    QSize Size; // upright, in pixels; empty: not a readable picture
    QDateTime Taken;
    QString Camera;
    int Rating = -1; // 0 to 5, -1 when there is none
    QString Label; // the user comment that carries the colour label
};

struct TFileEntry
{
    QString Name;
    QByteArray ForeignName; // the bytes of a name that isn't UTF-8: Name only looks like it, and opens nothing
    QString Folder; // absolute, without a slash at the end; empty for the root "/"
    TFileId Id; // of a link its own
    quint64 FirstNumber = 0; // of the picture's file when it was listed, if another one has been saved since
    qint64 Size = 0; // bytes; 0 for a folder
    qint64 Modified = 0; // milliseconds since 1970
    qint64 Created = 0; // 0 where the file system doesn't know
    qint64 Altered = 0; // that no program can choose: a file may be written to and keep its size and Modified
    qint64 Accessed = 0; // this and the next: only of files that the finder has found
    quint32 Attributes = 0;
    bool IsFolder = false;
    bool HasSubfolders = false; // only known where it was asked for
    bool IsHidden = false;
    bool IsCompressed = false; // by the file system, or an archive
    bool IsReplaced = false; // something from elsewhere has the name since: the file is called otherwise, or gone
    bool IsBroken = false; // a link that leads nowhere, or a file that can't be asked about
    bool HasOldFacts = false; // of before it was last written to: they keep its place until it has been read again
    const TFileType* Type = nullptr;
    std::optional<QCollatorSortKey> Key; // of the name, in the user's alphabet, numbers by value
    std::shared_ptr<const TPictureFacts> Facts;
    std::shared_ptr<const TFileEntry> Parent; // the open folder under which it is listed, as that was read

    bool LacksFacts() const { return !Facts || HasOldFacts; }
    int Depth() const { return Parent ? Parent->Depth() + 1 : 0; }
    QString Path() const { return Folder + QLatin1Char('/') + Name; }
    TFile File() const { return { Path(), Id, Modified }; }
    quint64 Picture() const { return FirstNumber ? FirstNumber : Id.Number; } // stays when that is saved anew
};

// Never changed once it is listed, so that threads can sort and compare while the list is used. Another state of a file
// is another entry.
using TFileEntryPointer = std::shared_ptr<const TFileEntry>;
using TFileEntries = std::vector<TFileEntryPointer>;
