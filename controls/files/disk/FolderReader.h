// Reads a folder on a worker thread and delivers its entries in sorted batches, so that a slow disk never holds the
// window.
#pragma once

#include "controls/files/disk/FileChanges.h"
#include "controls/files/disk/FileFilter.h"
#include "controls/files/disk/FileOrder.h"
#include "platform/BackgroundWork.h"

#include <QStringList>

struct TFolderRequest
{
    bool IsExpanded(const TFileEntry& folder) const; // whatever it is called by now

    QString Folder;
    TFileId Id; // of the folder: another one that has its name isn't read; none: any
    QList<TFile> Expanded; // folders in it whose entries are listed too, once something is known
    QStringList Silent; // of these, whose volumes don't answer
    QByteArrayList Names; // of the folder, as the disk has them; none: all
    std::optional<TFileEntries> Known; // what is listed: only what differs from it is delivered, at the end
    TFileFilter Filter;
    bool Folders = true;
    bool NonFolders = true;
    bool Hidden = false;
    TFileOrder Order;
    bool AskSubfolders = false; // find out which folders have folders in them
    bool OpensAll = false; // only then some network drives tell what others have made of a file
    bool ForCommand = false; // see CompareFiles
    bool InBatches = true; // false: everything in one delivery, after one without what is on network volumes
};

enum TFolderState : uint8_t { fsReading, fsReady, fsMissing, fsNoAccess, fsFailed }; // the last: wholly or in part

struct TFolderBatch
{
    TFileEntries Entries; // sorted by the order asked for
    TFileChanges Changes; // instead, where something was known
    TFolderState State = fsReading;
    bool IsPartUnread = false; // of a folder that is open in it, what was known stays
    // Of all that lie directly in the folder, also where the filter leaves them out, once it is ready.
    qint64 FilesSize = 0;
    int ObjectCount = 0;
};

class TFolderReader
{
public:
    void Start(const TFolderRequest& request); // ends the reading under way
    void Stop() { fWork.Abandon(); }
    bool Reading() const { return fWork.Running(); }
    // Waits and delivers the rest at once; false when the disk takes longer.
    bool Finish(int milliseconds) { return fWork.Finish(milliseconds); }

    std::function<void(TFolderBatch&&)> OnBatch;

private:
    TBackgroundWork fWork;
};
