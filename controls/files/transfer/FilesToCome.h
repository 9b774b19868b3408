// What running copies and moves have still to take, from the command until each file has arrived, was skipped or
// failed. Until then nobody deletes it for good. Only what is copied may go to the trash meanwhile: it is taken from
// there. Who copies or moves a folder later gets what an earlier deletion leaves of it. On any thread.
#pragma once

#include "controls/files/transfer/ListsToCome.h"
#include "controls/files/transfer/Place.h"
#include "platform/OpenFolder.h"

#include <QList>
#include <QMultiHash>
#include <QSet>

#include <map>
#include <mutex>
#include <shared_mutex>
#include <vector>

struct TFile;

class TFilesToCome
{
public:
    TFilesToCome();
    ~TFilesToCome() { Clear(); }
    TFilesToCome(const TFilesToCome&) = delete;
    TFilesToCome& operator=(const TFilesToCome&) = delete;

    void Add(const QList<TFile>& chosen, bool isMove); // of a folder, all that is in it
    void NoteTaken(const TPlace& place);
    void Clear();

    // Whether another command needs this file, or folder that is to go to the trash, to stay: an earlier one, or a
    // later one that has chosen this very file. In another program, it may be any that has still to take it, or
    // something in it: what goes to the trash here isn't found from there.
    enum TWay : uint8_t { ToTrash, ForGood };
    [[nodiscard]] bool OthersNeed(const TPlace& place, TWay way);

    // Told right before a file or folder goes there; whoever misses one waits while the answer is kept.
    [[nodiscard]] std::shared_lock<std::shared_mutex> NoteThrownOut(
        const TOpenFolder& folder, const QByteArray& name, const QByteArray& inTrash) const;
    bool AwaitTrash() const; // false: nothing has gone there
    [[nodiscard]] QByteArray FindInTrash(const TPlace& place) const; // its path there; empty: nobody has thrown it out
    [[nodiscard]] TOpenFolder Open(const QByteArray& folder) const; // wherever it is by now
    void AddThrownOut(const TOpenFolder& folder, std::vector<TOpenFolder::TItem>& items) const;

private:
    bool HasRenamed(const TPlace& place, const TFileId& id) const; // it was chosen by another name

    using TName = std::pair<TFileNumber, QByteArray>; // in a folder, whatever that is called

    const quint64 fNumber; // in the order of the commands
    bool fIsMove = false;
    QSet<size_t> fChosen, fTaken; // hashes of paths and of identities
    const qint64 fMoves; // that the suite had done before
    QMultiHash<size_t, QString> fAlike; // paths of the chosen, by identities that others may share
    TListToCome fList;
    TListsOfOthers fOthers;
    std::map<TName, QByteArray> fThrownOut;
};
