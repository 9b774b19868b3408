#include "controls/files/thumbnails/ThumbnailMaker.h"

#include <QThread>

#include <condition_variable>
#include <list>
#include <mutex>

namespace {

constexpr int MemoryLimit = 96 << 10; // KB of thumbnails
constexpr int MaxThreads = 8;

// The disk keeps thumbnails at few sizes, so that a small change of the cell finds them again.
int StoredEdge(QSize box)
{
    for (int edge : { 160, 320, 640 })
        if (std::max(box.width(), box.height()) <= edge)
            return edge;
    return 1200;
}

int Kilobytes(const QImage& image)
{
    return 1 + int(image.sizeInBytes() >> 10);
}

QImage FitToBox(const QImage& image, QSize box, bool stretch)
{
    if (image.isNull())
        return image;
    QSize fitted = image.size().scaled(box, Qt::KeepAspectRatio).expandedTo({ 1, 1 });
    bool tooLarge = image.width() > box.width() || image.height() > box.height();
    QImage result = fitted != image.size() && (tooLarge || stretch)
        ? image.scaled(fitted, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
        : image;
    return std::move(result).convertToFormat(
        image.hasAlphaChannel() ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32);
}

bool IsMeant(const TThumbnailMaker::TWish& wish, const TThumbnail& thumbnail)
{
    const TFileId file = thumbnail.File.Exists() ? thumbnail.File : IEIdOfFile(wish.Path); // nothing was opened
    return wish.Number == 0 || file.Number == wish.Number;
}

} // namespace

struct TThumbnailMaker::TWork
{
    struct TJob
    {
        TWish Wish;
        QSize Box;
        TThumbsManager Manager;
        std::atomic<bool> Aborting = false;
    };
    struct TResult
    {
        TWish Wish;
        QSize Box;
        TThumbnail Thumbnail;
    };

    std::mutex Lock;
    std::condition_variable Changed;
    bool Ending = false;
    std::atomic<bool> IsOutdated = false; // another file has the name of one that was asked for
    TThumbnailSource Source = ReadThumbnail;
    TThumbnailCache Cache;
    TThumbsManager Manager;
    QSize Box;
    std::vector<TWish> Wishes; // the next one is the last
    std::list<TJob> Running;
    std::vector<TResult> Results;

    TThumbnail Make(TJob& job, const TThumbnailSource& source)
    {
        int edge = StoredEdge(job.Box);
        TThumbnailCache::TKey key { job.Wish.Path, job.Wish.Modified, job.Wish.FileSize, job.Wish.Altered, edge,
            job.Manager.UseExifOrientation, job.Manager.UseExifThumbnail, job.Manager.ManageColors };
        TThumbnail thumbnail;
        bool cached = !job.Wish.FactsOnly && !job.Manager.UseShellExtraction; // the desktop keeps its own
        bool stored = cached && job.Manager.AutoLoad && Cache.Load(key, thumbnail);
        if (!stored) {
            TThumbnailRequest request { job.Wish.Path, job.Wish.FactsOnly ? QSize() : QSize(edge, edge),
                job.Manager.UseSubsampling, job.Manager.UseExifThumbnail, job.Manager.UseExifOrientation,
                job.Manager.UseShellExtraction };
            // A damaged file must not stop the others.
            try {
                thumbnail = source(request, job.Aborting);
            } catch (const std::exception& error) {
                thumbnail.Error = QString::fromUtf8(error.what());
            }
            if (!IsMeant(job.Wish, thumbnail)) // the list reads its folder again, and asks again
                job.Aborting = IsOutdated = true;
            if (cached && job.Manager.AutoSave && !job.Aborting && !thumbnail.Image.isNull())
                Cache.Save(key, thumbnail);
        }
        thumbnail.Image = FitToBox(thumbnail.Image, job.Box, job.Manager.Stretch);
        return thumbnail;
    }

    void Run(const std::function<void()>& tellOfResults)
    {
        std::unique_lock lock(Lock);
        while (true) {
            Changed.wait(lock, [this] { return Ending || !Wishes.empty(); });
            if (Ending)
                return;
            TJob& job = Running.emplace_back();
            job.Wish = std::move(Wishes.back());
            Wishes.pop_back();
            job.Box = Box;
            job.Manager = Manager;
            TThumbnailSource source = Source;
            lock.unlock();
            TThumbnail thumbnail = Make(job, source);
            lock.lock();
            if (!job.Aborting)
                Results.push_back({ job.Wish, job.Box, std::move(thumbnail) });
            Running.remove_if([&](const TJob& one) { return &one == &job; });
            if (Results.size() == 1 || (Wishes.empty() && Running.empty()))
                tellOfResults();
        }
    }
};

TThumbnailMaker::TThumbnailMaker(QObject* parent)
    : QObject(parent)
    , fWork(std::make_shared<TWork>())
    , fMade(MemoryLimit)
{ }

TThumbnailMaker::~TThumbnailMaker()
{
    std::lock_guard guard(fWork->Lock);
    fWork->Ending = true;
    for (TWork::TJob& job : fWork->Running)
        job.Aborting = true;
    fWork->Changed.notify_all();
}

void TThumbnailMaker::SetSource(TThumbnailSource source)
{
    std::lock_guard guard(fWork->Lock);
    fWork->Source = std::move(source);
}

void TThumbnailMaker::SetManager(const TThumbsManager& manager)
{
    bool looksDifferent = manager.ManageColors != fManager.ManageColors
        || manager.UseExifOrientation != fManager.UseExifOrientation || manager.Stretch != fManager.Stretch
        || manager.UseShellExtraction != fManager.UseShellExtraction
        || manager.UseExifThumbnail != fManager.UseExifThumbnail || manager.UseSubsampling != fManager.UseSubsampling;
    fManager = manager;
    fWork->Cache.SetFolder(manager.StorageRepositoryFolder);
    fWork->Cache.SetCompressed(manager.StorageCompressed);
    {
        std::lock_guard guard(fWork->Lock);
        fWork->Manager = manager;
    }
    if (looksDifferent)
        Clear();
}

void TThumbnailMaker::SetBox(QSize devicePixels)
{
    if (fBox == devicePixels)
        return;
    fBox = devicePixels;
    {
        std::lock_guard guard(fWork->Lock);
        fWork->Box = devicePixels;
    }
    DropWork();
}

int TThumbnailMaker::Capacity() const
{
    return MemoryLimit / std::max(1, fBox.width() * fBox.height() / 256) * 3 / 4;
}

void TThumbnailMaker::SetWishes(std::vector<TWish> wishes)
{
    std::erase_if(wishes, [this](const TWish& wish) { return IsMade(wish); });
    std::reverse(wishes.begin(), wishes.end());
    std::lock_guard guard(fWork->Lock);
    for (TWork::TJob& job : fWork->Running) {
        auto same = std::ranges::find(wishes, job.Wish);
        if (same != wishes.end() && job.Box == fBox && !job.Aborting)
            wishes.erase(same); // under way already
        else
            job.Aborting = true;
    }
    fWork->Wishes = std::move(wishes);
    if (!fWork->Wishes.empty())
        StartThreads();
    fWork->Changed.notify_all();
}

void TThumbnailMaker::StartThreads()
{
    int wanted = std::clamp(QThread::idealThreadCount() - 1, 1, MaxThreads);
    while (int(fThreads.size()) < wanted)
        fThreads.emplace_back().Start(
            [this, work = fWork](TWorker& worker) { work->Run([&] { worker.Post([this] { Collect(); }); }); });
}

bool TThumbnailMaker::Idle() const
{
    std::lock_guard guard(fWork->Lock);
    return fWork->Wishes.empty() && fWork->Running.empty() && fWork->Results.empty();
}

void TThumbnailMaker::Collect()
{
    std::vector<TWork::TResult> results;
    {
        std::lock_guard guard(fWork->Lock);
        results.swap(fWork->Results);
    }
    for (TWork::TResult& result : results) {
        auto facts = std::make_shared<const TPictureFacts>(result.Thumbnail.Facts);
        if (!result.Wish.FactsOnly && result.Box == fBox) {
            int cost = Kilobytes(result.Thumbnail.Image);
            fMade.insert(result.Wish.Path, new TMade { std::move(result.Thumbnail), result.Wish, fBox }, cost);
        }
        Q_EMIT Made(result.Wish.Path, result.Wish.Modified, facts);
    }
    if (fWork->IsOutdated.exchange(false))
        Q_EMIT Outdated();
    if (Idle())
        Q_EMIT Finished();
}

bool TThumbnailMaker::IsMade(const TWish& wish) const
{
    if (wish.FactsOnly)
        return false;
    const TMade* made = fMade.object(wish.Path);
    return made && made->Wish == wish && made->Box == fBox;
}

const TThumbnail* TThumbnailMaker::Find(const TWish& wish) const
{
    const TMade* made = fMade.object(wish.Path);
    return made && made->Wish.Picture == wish.Picture ? &made->Thumbnail : nullptr;
}

void TThumbnailMaker::Clear()
{
    fMade.clear();
    DropWork();
}

void TThumbnailMaker::DropWork()
{
    std::lock_guard guard(fWork->Lock);
    fWork->Wishes.clear();
    for (TWork::TJob& job : fWork->Running)
        job.Aborting = true;
    fWork->Results.clear();
}
