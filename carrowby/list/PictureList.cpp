#include "carrowby/list/PictureList.h"

#include "suite/launch/ListFiles.h"

#include <QRandomGenerator>

#include <numeric>

void TPictureList::SetEntries(const QStringList& entries)
{
    fOriginalPicturesOrder = entries;
    fOrder.resize(size_t(entries.size()));
    SetOrder(fMode);
    Index = -1;
}

void TPictureList::SetOrder(TShowOrder order)
{
    fMode = order;
    std::iota(fOrder.begin(), fOrder.end(), 0);
    if (order == soShuffle)
        std::ranges::shuffle(fOrder, *QRandomGenerator::global());
    if (order == soReverse)
        std::ranges::reverse(fOrder);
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

bool TPictureList::Step(bool forward, const QString& shownPath)
{
    if (Count() == 0)
        return false;
    if (fMode == soRandom) {
        Index = Draw(shownPath);
        return false;
    }
    const bool wraps = forward ? Index >= Count() - 1 : Index <= 0;
    if (wraps)
        Index = forward ? 0 : Count() - 1;
    else
        Index = std::clamp(Index + (forward ? 1 : -1), 0, Count() - 1);
    return wraps && Count() > 1;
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
