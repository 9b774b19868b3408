// The entries of a show in their order, and the way through them.
#pragma once

#include <QStringList>

#include <vector>

enum TShowOrder : uint8_t { soTurn, soRandom, soShuffle, soReverse };

class TPictureList
{
public:
    void SetEntries(const QStringList& entries);
    void SetOrder(TShowOrder order); // Index stays

    int Count() const { return int(fOrder.size()); }
    QString Entry(int index) const { return fOriginalPicturesOrder[OriginalIndex(index)]; }
    QStringList Pictures() const; // in the order of the show
    int OriginalIndex(int index) const { return fOrder[size_t(index)]; }
    int IndexOf(int originalIndex) const; // -1: there is none

    // Moves Index to the entry that follows; a random one isn't of `shownPath`, if there is another. True: it went
    // round the end.
    bool Step(bool forward, const QString& shownPath);

    int Index = -1; // of the entry prepared last

private:
    int Draw(const QString& shownPath) const;

    QStringList fOriginalPicturesOrder;
    std::vector<int> fOrder;
    TShowOrder fMode = soTurn;
};
