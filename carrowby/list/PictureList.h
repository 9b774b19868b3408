// The entries of a show in their order, and the way through them.
#pragma once

#include <QStringList>

#include <vector>

enum TShowOrder : uint8_t { soTurn, soRandom, soShuffle, soReverse };

// Of a picture, for another list or another run.
struct TListPlace
{
    int Index = -1; // in the order of the show
    QString Path = {}; // an empty one: only the number is known
};

class TPictureList
{
public:
    struct TStep
    {
        int Index = -1; // -1: there are no entries
        bool WentRound = false; // past the last one
    };

    void SetEntries(const QStringList& entries);
    // Some came or went. Index stays with its entry, else goes to the last one before it that is left. A shuffled list
    // keeps its order, and new ones come in among those that follow.
    void Update(const QStringList& entries);
    // The same ones with other paths; empty ones go. Answers the new place of each, -1 for those.
    std::vector<int> Rewrite(const QStringList& entries);
    void SetOrder(TShowOrder order); // the entry at Index is still the one to go on from

    int Count() const { return int(fOrder.size()); }
    const QStringList& Entries() const { return fOriginalPicturesOrder; } // as they were given
    QString Entry(int index) const { return fOriginalPicturesOrder[OriginalIndex(index)]; }
    QStringList Pictures() const; // in the order of the show
    int OriginalIndex(int index) const { return fOrder[size_t(index)]; }
    int IndexOf(int originalIndex) const; // -1: there is none
    // Of several entries for one picture the nearest; else what stood before it.
    int Find(const TListPlace& place) const;

    // What follows Index when `skip` entries are left out. A random one isn't of `shownPath`, if there is another.
    TStep Next(bool forward, int skip, const QString& shownPath) const;

    int Index = -1; // of the entry to go on from; -1 and Count() are the two ends

private:
    int Draw(const QString& shownPath) const;

    QStringList fOriginalPicturesOrder;
    std::vector<int> fOrder;
    TShowOrder fMode = soTurn;
};
