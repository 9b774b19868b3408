// The columns of the file lists, and sorting by them.
#pragma once

#include "controls/files/disk/FileEntry.h"

#include <QCollator>

enum TFileColumn : int {
    fcName,
    fcSize,
    fcType,
    fcDateModified,
    fcDateCreated,
    fcDimensions,
    fcDateTaken,
    fcCamera,
    fcCount
};

struct TFileOrder
{
    TFileColumn Column = fcName;
    Qt::SortOrder Direction = Qt::AscendingOrder;

    // Folders come first in either direction; what is equal is ordered by name. What lies in an open folder follows it.
    bool operator()(const TFileEntry& a, const TFileEntry& b) const;
    bool operator()(const TFileEntryPointer& a, const TFileEntryPointer& b) const { return (*this)(*a, *b); }
    bool operator==(const TFileOrder&) const = default;
};

// In the user's alphabet, ignoring case, "img2" before "img10". One for each thread.
QCollator MakeNameCollator();
