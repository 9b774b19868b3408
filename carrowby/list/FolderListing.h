// The pictures of some folders. Works on any thread.
#pragma once

#include <QStringList>

#include <atomic>

struct TListingWish
{
    QString Folders; // separated by ";"
    bool Subfolders = true;
    int CreatedMinutes = 0, ModifiedMinutes = 0; // only files of today's last minutes; 0: all
};

struct TFolderListing
{
    QStringList Pictures; // sorted, each once
    QStringList Unlistable; // left out for their names
    QStringList Folders; // all that were read
};

TFolderListing ListFolderImages(const TListingWish& wish, const std::atomic<bool>& stop);
