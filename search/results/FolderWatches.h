// Tells which of many folders have changed. Folders are named as in TFileEntry.
#pragma once

#include <QMultiHash>
#include <QSet>

class TFolderWatches
{
public:
    TFolderWatches();
    ~TFolderWatches(); // takes a moment
    TFolderWatches(const TFolderWatches&) = delete;
    TFolderWatches& operator=(const TFolderWatches&) = delete;

    void Add(const QString& folder); // nothing once the system has no more watches to give
    int Descriptor() const { return fQueue; } // can be read when there are changes; -1 where there are no watches
    QSet<QString> TakeChanged();

private:
    int fQueue;
    QMultiHash<int, QString> fFolders; // links give a folder several paths
};
