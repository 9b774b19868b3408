#include "carrowby/list/PictureList.h"

#include "suite/launch/ListFiles.h"

#include <QHash>
#include <QRandomGenerator>

#include <numeric>

void TPictureList::SetEntries(const QStringList& entries)
{
    fOriginalPicturesOrder = entries;
    fOrder.resize(size_t(entries.size()));
    Index = -1;
    SetOrder(fMode);
}

void TPictureList::Update(const QStringList& entries)
{
    const int end = Count();
    int last = std::min(Index, end - 1);
    while (last >= 0 && !entries.contains(Entry(last)))
        --last;
    const TListPlace place { last, last < 0 ? QString() : ListEntryPath(Entry(last)) };
    QHash<QString, double> places;
    for (int index = 0; index < end; ++index)
        places[Entry(index)] = index;
    SetEntries(entries);
    if (fMode == soShuffle) {
        std::vector<double> wanted;
        for (const QString& entry : entries)
            wanted.push_back(places.value(entry, end - QRandomGenerator::global()->bounded(double(end - last))));
        std::ranges::sort(fOrder, {}, [&](int original) { return wanted[size_t(original)]; });
    }
    Index = Find(place);
}

std::vector<int> TPictureList::Rewrite(const QStringList& entries)
{
    std::vector<int> places(size_t(entries.size()), -1);
    fOriginalPicturesOrder.clear();
    for (qsizetype i = 0; i < entries.size(); ++i) {
        if (entries[i].isEmpty())
            continue;
        places[size_t(i)] = int(fOriginalPicturesOrder.size());
        fOriginalPicturesOrder += entries[i];
    }
    const auto isGone = [&](int original) { return places[size_t(original)] < 0; };
    if (Index >= 0)
        Index -= int(std::count_if(fOrder.begin(), fOrder.begin() + std::min(Index + 1, Count()), isGone));
    std::erase_if(fOrder, isGone);
    for (int& original : fOrder)
        original = places[size_t(original)];
    return places;
}

void TPictureList::SetOrder(TShowOrder order)
{
    const bool isEnd = Index < 0 || Index >= Count();
    const int original = isEnd ? -1 : OriginalIndex(Index);
    fMode = order;
    std::iota(fOrder.begin(), fOrder.end(), 0);
    if (order == soShuffle)
        std::ranges::shuffle(fOrder, *QRandomGenerator::global());
    if (order == soReverse)
        std::ranges::reverse(fOrder);
    if (!isEnd && order == soShuffle)
        std::swap(fOrder[size_t(IndexOf(original))], fOrder[size_t(Index)]); // as many follow as before
    else if (!isEnd)
        Index = IndexOf(original);
}

QStringList TPictureList::Pictures() const
{
    QStringList entries;
    for (const int original : fOrder)
        entries += fOriginalPicturesOrder[original];
    return entries;
}

int TPictureList::IndexOf(int originalIndex) const
{
    const auto found = std::ranges::find(fOrder, originalIndex);
    return found == fOrder.end() ? -1 : int(found - fOrder.begin());
}

int TPictureList::Find(const TListPlace& place) const
{
    int nearest = -1;
    for (int index = 0; index < Count() && !place.Path.isEmpty(); ++index)
        if (ListEntryPath(Entry(index)) == place.Path
            && (nearest < 0 || std::abs(index - place.Index) < std::abs(nearest - place.Index)))
            nearest = index;
    if (nearest >= 0)
        return nearest;
    const int before = place.Path.isEmpty() ? place.Index : place.Index - 1;
    return before < Count() ? std::max(before, -1) : -1;
}

TPictureList::TStep TPictureList::Next(bool forward, int skip, const QString& shownPath) const
{
    const int count = Count();
    if (count == 0)
        return {};
    if (fMode == soRandom)
        return { Draw(shownPath) };
    const int from = forward ? (Index < count ? Index : -1) : (Index >= 0 ? Index : count);
    const int next = forward ? from + 1 + skip : from - 1 - skip;
    return { (next % count + count) % count, count > 1 && (next < 0 || next >= count) };
}

int TPictureList::Draw(const QString& shownPath) const
{
    QRandomGenerator& random = *QRandomGenerator::global();
    const int first = random.bounded(Count());
    if (ListEntryPath(Entry(first)) != shownPath)
        return first;
    std::vector<int> others;
    for (int index = 0; index < Count(); ++index)
        if (ListEntryPath(Entry(index)) != shownPath)
            others.push_back(index);
    return others.empty() ? first : others[random.bounded(quint32(others.size()))];
}
