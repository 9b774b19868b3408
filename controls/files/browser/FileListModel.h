// The entries of one folder, shared by all lists that show it. A row's persistent index goes
// with its file, wherever that stands and whatever it is called.
#pragma once

#include "controls/commands/MovedFiles.h"
#include "controls/files/browser/FolderContent.h"
#include "controls/files/disk/FileIndex.h"

#include <QAbstractTableModel>
#include <QDeadlineTimer>
#include <QItemSelection>
#include <QTimer>

struct TColumnDesign
{
    QString Title;
    int Width; // at first
    bool Shown; // at first
    bool NeedsFacts = false; // only the pictures themselves can fill it
    QString UsualText = {}; // has room at first, however large the letters are
};

class TFileListModel : public QAbstractTableModel, protected TFolderLister
{
    Q_OBJECT
public:
    explicit TFileListModel(QObject* parent = nullptr);
    ~TFileListModel() override;

    // What is listed. `first` is a file of the folder that is there at once, before the rest has been read.
    void SetFolder(const QString& folder, const QString& first = {});
    QString Folder() const { return fContent.Request.Folder; }
    TFolderState State() const { return fContent.State(); }
    bool FinishReading(int milliseconds = 60000); // waits for the rest of the folder

    virtual void RereadAndRefresh();
    void SetFilter(const QString& patterns); // "*.JPG|*.PNG"; an empty text lists folders only
    void SetFileObjects(bool folders, bool nonFolders, bool hidden);
    void SetOrder(TFileOrder order); // a long list takes it a moment later
    TFileOrder Order() const { return fContent.Request.Order; }
    bool Sorting() const { return fSorting.Running(); }
    // Somebody goes from file to file. What is written to stays where it is from now on, so that each is met once, and
    // nothing comes between a file and the next one until the hands rest. What arrives meanwhile may still be copied:
    // it stays only after a step to it.
    void HasStepped(const QItemSelection& to = {});
    void ShowAtOnce() { fHandsRest = {}; } // in order, what somebody has just asked for
    void PutInOrder() { Sort(); } // also what stayed
    void PlaceNow() // what still waits for the hands to rest
    {
        if (fPlaceSoon.isActive())
            PlaceWaiting();
    }
    void KeepOrder(bool keep) { fKeepOrder = keep; } // as if the hands didn't rest

    int Count() const override { return int(fEntries.size()); }
    const TFileEntry& Entry(int row) const { return *fEntries[size_t(row)]; }
    QString Path(int row) const { return Entry(row).Path(); }
    int RowOf(const QString& path) const; // -1 when it isn't listed
    void LookSoon() { fContent.LookSoon(); } // another file has a name that is listed
    // Whoever shows a file asks first, or waits for EnumFinished: what is seen is what commands take.
    bool IsUpToDate(int row) { return fContent.IsUpToDate(Entry(row).File()); }
    void HasShown(const TFile& file); // another one that has its name by now isn't taken for it
    // Of all files that lie directly in the folder; -1 when these aren't read.
    qint64 FilesSize() const { return fContent.FilesSize(); }
    int ObjectCount() const
    {
        return fContent.ObjectCount();
    } // directly in the folder, with those that are filtered out

    // An open folder is followed by its entries, as soon as they have been read.
    bool IsExpanded(int row) const { return fContent.Request.IsExpanded(Entry(row)); }
    void SetExpanded(int row, bool expanded);
    void CollapseAll();
    QStringList ExpandedFolders() const;
    int ChildCount(const QString& folder) const; // of the folder shown, or an open one

    // Renames the file on disk, WithExtensionOf its old name. Its row moves later, so that a click that ends the typing
    // of a name still meets what was seen. On failure `error` says why and nothing changed, as when others have written
    // another picture into it since it was `seen`.
    bool Rename(int row, const QString& typed, QString* error = nullptr, const TFile& seen = {});
    void Adopt(const QString& path); // lists a file just made at once, without waiting for the folder
    // What the user removes isn't listed from then on. What is left when that has ended comes back.
    void BeginRemoval(const QStringList& paths);
    void EndRemoval(const QStringList& paths, const QSet<QString>& left);
    void SetFacts(const QString& path, qint64 modified, std::shared_ptr<const TPictureFacts> facts);

    // Another kind of list may have other columns after those of name, size, type and time.
    virtual const std::vector<TColumnDesign>& Columns() const;
    virtual QString Text(int row, int column) const;
    virtual QString EmptyText() const; // why nothing is listed
    static QString ColumnTitle(int column); // of a folder's list
    static QString DateText(qint64 milliseconds);
    static QString UsualDateText();

    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role) const override;
    bool setData(const QModelIndex& index, const QVariant& value, int role) override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;
    void sort(int column, Qt::SortOrder order) override;
    QMimeData* mimeData(const QModelIndexList& indexes) const override;
    QStringList mimeTypes() const override;
    Qt::DropActions supportedDragActions() const override;

Q_SIGNALS:
    void EnumFinished(int count); // the folder has been read, first or again
    void StructureChange(); // entries came or went while the folder is shown
    void FolderMoved(const QString& to);
    void OrderChanged();
    void Sorted(); // all stands in the order asked for
    void AboutToArrange(); // rows change places
    void Arranged(const std::vector<int>& newRows); // by the old ones
    void AboutToRemove(const std::vector<bool>& leaving); // one flag for each row
    void Unseen(const std::vector<bool>& rows); // the command that begins isn't meant for what they hold now
    void RenameFailed(const QString& message);

protected:
    using TSorter = std::function<void(TFileEntries& files, const std::atomic<bool>& stopped)>;

    // For lists that get their entries elsewhere, and order them in their own way.
    const TFileEntries& Entries() const { return fEntries; }
    void Clear();
    void Append(TFileEntries&& added);
    void Apply(TFileChanges&& changes) override;
    void NoteReplaced(const QStringList& paths) override; // what is told of them later decides where their files are
    void Sort(); // at once, or beside the window
    virtual TSorter Sorter() const; // may run on another thread; none: the order doesn't matter
    virtual bool KnowsPlaces() const
    {
        return fContent.Request.Expanded.isEmpty();
    } // of single files, without sorting all

private:
    TFileEntries Known(const QByteArrayList& names) const override;
    void Found(TFileEntries&& added) override;
    void HasBeenRead(bool structureChanged) override;
    void FolderIsGone() override;
    void FolderHasMoved(const QString& to) override; // all stays listed and selected
    int RowOf(const TFileEntry& like) const; // of its folder and name
    void NumberRows() const;
    void Remove(const std::vector<bool>& leaving);
    void Change(int row, TFileEntry&& entry, int firstColumn);
    bool Put(int row, TFileEntryPointer&& now, bool staysInPlace = false);
    void Free(TFileEntries&& files);
    void Collapse(const QString& folder); // what is open in it too
    void SetName(int row, const QString& name);

    static constexpr int ManyFiles = TFolderContent::ManyFiles; // to sort or free at once

    bool StandsStill() const { return fKeepOrder || !fHandsRest.hasExpired(); }
    void NoteMisplaced(int row); // it goes to its place a moment later
    void PlaceMisplaced();
    void PlaceWaiting();
    void PlaceRows(std::vector<int> moved);
    const TFileEntry& Placed(int row) const; // as it was when it got its place
    static std::vector<int> SortedRows(
        const TSorter& sort, const TFileEntries& files, const std::atomic<bool>& stopped);
    void TakeOrder(const TFileEntries& files, std::vector<int> rows);
    void Rearrange(const std::vector<int>& order); // order[new row] = old row

    TFileEntries fEntries;
    mutable TFileIndex fIndex; // made when first asked for
    mutable QHash<const TFileEntry*, int> fRows; // where they stood when last looked up
    TFolderContent fContent;
    QHash<QString, TFileEntryPointer> fRemoved; // by path, until the disk knows
    bool fListedAhead = false; // files stand in the list that the reading may still bring

    std::vector<QPersistentModelIndex> fMisplaced;
    QTimer fPlaceSoon;
    QDeadlineTimer fHandsRest;
    QSet<QString> fArrived; // while the folder was shown, and nobody has stepped there
    QHash<const TFileEntry*, TFileEntryPointer> fStayed; // as they were when they got the places where they stay
    bool fKeepOrder = false, fIsWalked = false;
    TBackgroundWork fSorting, fFreeing;
};
