#include "carrowby/list/FolderListing.h"

#include "controls/files/disk/FileOrder.h"
#include "imaging/bitmap/ThreadPool.h"
#include "imaging/io/registry/FileFormats.h"
#include "platform/TextFile.h"
#include "suite/application/Extensions.h"
#include "suite/finder/FindFile.h"

#include <numeric>

namespace {

bool MayBeShown(const QString& name)
{
    static const QSet<QString> extensions = [] {
        const QStringList& all = ImageExtensions();
        return QSet<QString>(all.begin(), all.end()) - QSet<QString> { "AVIF", "AVIFS", "IEN", "JFIF", "PDF" };
    }();
    return extensions.contains(IEExtractFileExt(name).mid(1).toUpper()) || IEMayBeUnnamedDICOM(name);
}

void LimitToLast(int minutes, TDateTime& after, TDateTime& before)
{
    if (minutes == 0)
        return;
    const QDateTime now = QDateTime::currentDateTime();
    after = FileTimeToLocalDateTime(now.addSecs(-60 * minutes).toMSecsSinceEpoch());
    before = EncodeDateTime(now.date(), {});
}

// Overlapping folders list a file twice.
QStringList SortedOnce(const QStringList& paths)
{
    constexpr int PathsPerStripe = 5000;
    std::vector<std::optional<QCollatorSortKey>> keys(size_t(paths.size()));
    TIEThreadPool::RunStripes(
        int(paths.size()), std::min(int(paths.size()) / PathsPerStripe, 4), [&](int first, int end, int) {
            const QCollator collator = MakeNameCollator();
            for (int i = first; i < end; ++i)
                keys[size_t(i)] = collator.sortKey(paths[i]);
        });
    std::vector<size_t> order(keys.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::sort(order, [&](size_t a, size_t b) {
        const int difference = keys[a]->compare(*keys[b]);
        return difference != 0 ? difference < 0 : paths[qsizetype(a)] < paths[qsizetype(b)];
    });
    QStringList sorted;
    for (const size_t index : order)
        if (const QString& path = paths[qsizetype(index)]; sorted.isEmpty() || sorted.constLast() != path)
            sorted += path;
    return sorted;
}

} // namespace

TFolderListing ListFolderImages(const TListingWish& wish, const std::atomic<bool>& stop)
{
    TFolderListing listing;
    if (wish.Folders.trimmed().isEmpty())
        return listing;
    TFindFile finder;
    finder.Criteria.Files.FileName = "*";
    finder.Criteria.Files.Location = wish.Folders;
    finder.Criteria.Files.Subfolders = wish.Subfolders;
    TDateTimeCriteria& times = finder.Criteria.TimeStamp;
    LimitToLast(wish.CreatedMinutes, times.CreatedAfter, times.CreatedBefore);
    LimitToLast(wish.ModifiedMinutes, times.ModifiedAfter, times.ModifiedBefore);
    finder.AcceptName = MayBeShown;
    finder.AcceptFile = [](const TFileDetails& file) {
        return !IEMayBeUnnamedDICOM(file.Name) || IEIsUnnamedDICOM(file.Location + file.Name);
    };
    finder.OnFolderChange = [&](const QString& folder, TFolderIgnore&) {
        listing.Folders += folder;
        if (stop)
            finder.Abort();
    };
    finder.OnFileMatch = [&](const TFileDetails& file) { listing.Pictures += file.Location + file.Name; };
    finder.Execute();
    if (stop)
        return {};
    listing.Unlistable = IETakeUnlistablePaths(listing.Pictures, u"|");
    listing.Pictures = SortedOnce(listing.Pictures);
    return listing;
}
