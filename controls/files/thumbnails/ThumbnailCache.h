// Thumbnails kept on disk between runs. Any number of threads and programs may use one folder at a time.
#pragma once

#include "controls/files/thumbnails/ThumbnailSource.h"

#include <atomic>
#include <mutex>

class TThumbnailCache
{
public:
    // What one picture looked like at one time, at one size.
    struct TKey
    {
        QString Path;
        qint64 Modified = 0;
        qint64 FileSize = 0;
        qint64 Altered = 0; // what has its name since, or was written into it, may be as large and as old
        int Edge = 0; // of the box the thumbnail fits in
        bool UseExifOrientation = true;
        bool UseExifThumbnail = true;
        bool ManageColors = false;
    };

    explicit TThumbnailCache(const QString& folder = {}, qint64 maxBytes = qint64(512) << 20);

    QString Folder() const;
    void SetFolder(const QString& folder); // empty: nothing is kept
    void SetCompressed(bool on) { fCompressed = on; } // smaller files, with slight losses

    bool Load(const TKey& key, TThumbnail& thumbnail) const;
    void Save(const TKey& key, const TThumbnail& thumbnail);
    void Forget(const QString& path) const; // of a picture
    void Clear(); // removes thumbnails only, nothing else that lies in the folder

private:
    QString NameOf(const QString& path) const;
    QString FileName(const TKey& key) const;
    void Trim();

    mutable std::mutex fLock;
    QString fFolder;
    qint64 fMaxBytes;
    std::atomic<qint64> fBytesSinceTrim;
    std::atomic<bool> fCompressed = true;
};
