// The entries of one folder (or a given list of files), shared by all lists that show it.
#pragma once

#include "controls/files/disk/FileEntry.h"
#include "controls/files/disk/FileOrder.h"
#include "controls/files/disk/FolderReader.h"

#include <QAbstractTableModel>
#include <QTimer>

class TFolderWatch;

struct TColumnDesign
{
    QString Title;
    int Width; // at first
    bool Shown; // at first
    bool NeedsFacts = false; // only the pictures themselves can fill it
};

class TFileListModel : public QAbstractTableModel
{
    Q_OBJECT
public:
    explicit TFileListModel(QObject* parent = nullptr);
    ~TFileListModel() override;

    // What is listed. `first` is a file of the folder that is there at once, before the rest has been read.
    void SetFolder(const QString& folder, const QString& first = {});
    void SetFiles(const QStringList& paths);
    QString Folder() const { return fRequest.Folder; }
    TFolderState State() const { return fState; }
    bool FinishReading(int milliseconds = 5000); // waits for the rest of the folder

    virtual void RereadAndRefresh(); // keeps selection and place
    void SetFilter(const QString& patterns); // "*.JPG|*.PNG"; an empty text lists folders only
    void SetFileObjects(bool folders, bool nonFolders, bool hidden);
    void SetOrder(TFileOrder order);
    TFileOrder Order() const { return fRequest.Order; }

    int Count() const { return int(fEntries.size()); }
    const TFileEntry& Entry(int row) const { return *fEntries[size_t(row)]; }
    QString Path(int row) const { return Entry(row).Path(); }
    int RowOf(const QString& path) const; // -1 when it isn't listed
    qint64 FilesSize() const { return fFilesSize; } // of all files that lie directly in the folder

    // An open folder is followed by its entries, as soon as they have been read.
    bool IsExpanded(int row) const { return fRequest.Expanded.contains(Path(row)); }
    void SetExpanded(int row, bool expanded);
    void CollapseAll();
    QStringList ExpandedFolders() const { return fRequest.Expanded; }
    int ChildCount(const QString& folder) const; // of the folder shown, or an open one

    // Renames the file on disk; the row keeps its identity. On failure `error` says why and nothing changed.
    bool Rename(int row, const QString& newName, QString* error = nullptr);
    void Adopt(const QString& path); // lists a file just made at once, without waiting for the folder
    void SetFacts(const QString& path, qint64 modified, std::shared_ptr<const TPictureFacts> facts);

    // Another kind of list may have other columns after those of name, size, type and time.
    virtual const std::vector<TColumnDesign>& Columns() const;
    virtual QString Text(int row, int column) const;
    virtual QString EmptyText() const; // why nothing is listed
    static QString ColumnTitle(int column); // of a folder's list
    static QString DateText(qint64 milliseconds);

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
    void OrderChanged();
    void FolderGone(const QString& folder); // the shown folder was deleted or its volume taken away
    void AboutToRemove(const std::vector<bool>& leaving); // one flag for each row
    void RenameFailed(const QString& message);

protected:
    // For lists that get their entries elsewhere, and order them by themselves.
    TFileEntries TakeAll();
    void Append(TFileEntries&& added);
    void Replace(int row, TFileEntry entry);
    void Remove(const std::vector<bool>& leaving);
    void Rearrange(const std::vector<int>& order); // order[new row] = old row
    virtual void Sort();

private:
    void Start(const QString& first);
    int RowOf(QStringView folder, QStringView name) const;
    void ApplyBatch(TFolderBatch&& batch);
    bool ApplyAll(TFileEntries&& now); // true when entries came or went
    void Add(TFileEntries&& added);
    void Collapse(const QString& folder); // what is open in it too

    TFileEntries fEntries;
    mutable QMultiHash<QStringView, int> fRows; // by name, made when first asked for
    TFolderRequest fRequest;
    TFileOrder fReadOrder; // of what the reader delivers
    TFolderReader fReader;
    std::unique_ptr<TFolderWatch> fWatch;
    TFolderState fState = fsReady;
    bool fRereading = false;
    bool fReadAgain = false; // something changed while reading
    bool fFirstListed = false; // a file stands in the list before its folder has been read
    qint64 fFilesSize = 0;
    QTimer fFactsArrived;
};
