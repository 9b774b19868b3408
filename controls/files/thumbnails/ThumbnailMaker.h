// Makes thumbnails on worker threads: what is asked for first comes first, what is no longer asked for is dropped.
#pragma once

#include "controls/files/thumbnails/ThumbnailCache.h"
#include "controls/files/thumbnails/ThumbnailSource.h"
#include "platform/BackgroundWork.h"

#include <QCache>
#include <QObject>

#include <list>

// How a list wants its thumbnails; the programs' options set these.
struct TThumbsManager
{
    bool LoadAllAtOnce = false;
    bool UseSubsampling = true;
    bool UseExifThumbnail = true;
    bool UseExifOrientation = true;
    bool ManageColors = false; // as the library's setting was; another one makes them anew
    bool UseShellExtraction = false; // take what the desktop has made already
    bool Stretch = false; // enlarge small pictures to the cell
    bool StorageCompressed = true;
    bool AutoLoad = true; // take thumbnails from the disk
    bool AutoSave = true; // keep them there
    QString StorageRepositoryFolder; // empty: no disk cache

    bool operator==(const TThumbsManager&) const = default;
};

class TThumbnailMaker : public QObject
{
    Q_OBJECT
public:
    struct TWish
    {
        QString Path;
        qint64 Modified = 0;
        qint64 FileSize = 0;
        quint64 Picture = 0; // the same as long as the list takes it for the same one, also when it is saved anew
        qint64 Altered = 0;
        bool FactsOnly = false;
        quint64 Number = 0; // of its file; 0: whatever has the name

        bool operator==(const TWish&) const = default;
    };

    explicit TThumbnailMaker(QObject* parent = nullptr);
    ~TThumbnailMaker() override;

    void SetSource(TThumbnailSource source);
    void SetManager(const TThumbsManager& manager);
    const TThumbsManager& Manager() const { return fManager; }
    void SetBox(QSize devicePixels); // empty: only facts are read

    // Replaces everything asked for before; the first comes first. What is there already is skipped.
    void SetWishes(std::vector<TWish> wishes);
    bool Idle() const;
    int Capacity() const; // how many thumbnails of this size are kept in memory

    // nullptr: not made yet. After a change of the file or the box, the old one serves until then; never that of
    // another file that had the name before.
    const TThumbnail* Find(const TWish& wish) const;
    void Clear(); // forgets what is in memory

Q_SIGNALS:
    void Made(const QString& path, qint64 modified, std::shared_ptr<const TPictureFacts> facts);
    void Outdated(); // another file has the name of one that was asked for
    void Finished(); // every wish is fulfilled

private:
    struct TWork;
    struct TMade
    {
        TThumbnail Thumbnail;
        TWish Wish;
        QSize Box;
    };

    bool IsMade(const TWish& wish) const;
    void Collect();
    void DropWork();
    void StartThreads();

    std::shared_ptr<TWork> fWork; // shared with the threads
    TThumbsManager fManager;
    QSize fBox;
    mutable QCache<QString, TMade> fMade; // cost in KB
    std::list<TBackgroundWork> fThreads;
};
