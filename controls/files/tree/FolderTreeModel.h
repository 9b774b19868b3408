// Folders below the roots, read when they are first opened.
#pragma once

#include "controls/files/browser/FolderBrowser.h"
#include "platform/Volumes.h"

#include <QAbstractItemModel>

class TFolderTreeModel : public QAbstractItemModel
{
    Q_OBJECT
public:
    explicit TFolderTreeModel(QObject* parent = nullptr);
    ~TFolderTreeModel() override;

    void SetRootFolder(TRootFolder root);
    void Refresh(); // reads again what has been read
    QString Path(const QModelIndex& index) const;
    TFile File(const QModelIndex& index) const; // of a root only its path
    // Opens the way down to the folder. `near` is preferred where several roots lead there.
    QModelIndex Find(const QString& path, const QModelIndex& near = {});
    void NoteSubfolders(const QModelIndex& index); // somebody has seen one in there
    bool IsRoot(const QModelIndex& index) const { return index.isValid() && !index.parent().isValid(); }

    QModelIndex index(int row, int column, const QModelIndex& parent = {}) const override;
    QModelIndex parent(const QModelIndex& index) const override;
    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex&) const override { return 1; }
    bool hasChildren(const QModelIndex& parent) const override;
    bool canFetchMore(const QModelIndex& parent) const override;
    void fetchMore(const QModelIndex& parent) override;
    QVariant data(const QModelIndex& index, int role) const override;
    bool setData(const QModelIndex& index, const QVariant& value, int role) override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;
    QMimeData* mimeData(const QModelIndexList& indexes) const override;
    QStringList mimeTypes() const override;

Q_SIGNALS:
    void RenameFailed(const QString& message);

private:
    struct TNode;

    TNode* NodeOf(const QModelIndex& index) const;
    QModelIndex IndexOf(const TNode* node) const;
    void MakeRoots();
    void Read(TNode* node, int wait);
    void Apply(TNode* node, const TFolderBatch& batch);
    void Insert(TNode* node, const TFileEntries& folders);
    void SetHasSubfolders(TNode* node, bool has);
    TNode* Child(TNode* node, const QString& name, int wait);
    void FollowFolders(const TFileMoves& moves);
    void SetName(const QModelIndex& index, const QString& name);
    void SetPath(TNode* node, const QString& path); // and of what is below it
    void PlaceRenamed();
    void FoldersChanged();
    void ForEachRead(TNode* node, const std::function<void(TNode*)>& act);

    std::unique_ptr<TNode> fTop;
    TRootFolder fRootFolder = rfDesktop;
    QPersistentModelIndex fRenamed; // not yet in its place
    TVolumeWatch fVolumes;
    TWatchedFolders fWatched;
    QSet<QString> fChanged; // read again soon
    QTimer fChangedSoon;
};
