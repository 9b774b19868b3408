// Where thumbnails and the facts about a picture come from. Called on worker threads.
#pragma once

#include "controls/files/disk/FileEntry.h"
#include "platform/FileId.h"

#include <QImage>

#include <atomic>
#include <functional>

struct TThumbnailRequest
{
    QString Path;
    QSize Size; // the box to fill, in device pixels; empty: only the facts are wanted
    bool UseSubsampling = true; // decode at a reduced size where the format can
    bool UseExifThumbnail = true; // take the small picture inside the file when it is good enough
    bool UseExifOrientation = true; // turn it upright
    bool UseShellExtraction = false; // take what the desktop has made already, also of files that are no pictures
};

struct TThumbnail
{
    QImage Image; // fits the box; null when the picture can't be read
    TPictureFacts Facts;
    QString Error; // empty: fine
    TFileId File = {}; // that it was read from; none: nothing was opened
};

using TThumbnailSource = std::function<TThumbnail(const TThumbnailRequest& request, const std::atomic<bool>& stopped)>;

TThumbnail ReadThumbnail(const TThumbnailRequest& request, const std::atomic<bool>& stopped);
