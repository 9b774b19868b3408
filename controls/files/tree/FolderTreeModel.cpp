#include "controls/files/tree/FolderTreeModel.h"

#include "controls/commands/Messages.h"
#include "controls/files/disk/FileTypes.h"
#include "controls/files/transfer/FileOperations.h"

#include <QElapsedTimer>

namespace {

constexpr int WaitWhenOpened = 25; // milliseconds in which most folders are read, and the way down to one
constexpr int ReadAgainAfter = 300;
constexpr int PlaceAfter = 300; // longer than a click

} // namespace

struct TFolderTreeModel::TNode
{
    TNode* Parent = nullptr;
    TFileEntry Entry;
    QString Path;
    QString IconName; // of a root
    std::vector<std::unique_ptr<TNode>> Children;
    bool IsRead = false;
    std::unique_ptr<TFolderReader> Reader;
};

TFolderTreeModel::TFolderTreeModel(QObject* parent)
    : QAbstractItemModel(parent)
    , fTop(std::make_unique<TNode>())
{
    MakeRoots();
    connect(&fVolumes, &TVolumeWatch::Changed, this, &TFolderTreeModel::MakeRoots);
    fWatched.Listen([this] { FoldersChanged(); });
    connect(&MovedFiles(), &TMovedFiles::Moved, this, &TFolderTreeModel::FollowFolders);
    fChangedSoon.setSingleShot(true);
    fChangedSoon.setInterval(ReadAgainAfter);
    connect(&fChangedSoon, &QTimer::timeout, this, [this] {
        QSet<QString> changed = std::exchange(fChanged, {});
        ForEachRead(fTop.get(), [&](TNode* node) {
            if (!changed.contains(node->Path))
                return;
            if (!node->Reader->Reading())
                return Read(node, 0);
            fChanged += node->Path; // each reading anew would wait for a silent network volume, too
            fChangedSoon.start();
        });
    });
}

TFolderTreeModel::~TFolderTreeModel() = default;

void TFolderTreeModel::SetRootFolder(TRootFolder root)
{
    fRootFolder = root;
    MakeRoots();
}

// Roots that stay keep what is open below them.
void TFolderTreeModel::MakeRoots()
{
    std::vector<TVolume> wanted;
    if (fRootFolder == rfDesktop) {
        if (TFolderBrowser::DesktopFolder() != QDir::homePath())
            wanted.push_back({ TFolderBrowser::DesktopFolder(), tr("Desktop"), QStringLiteral("user-desktop") });
        wanted.push_back({ QDir::homePath(), tr("Home"), QStringLiteral("user-home") });
    }
    for (const TVolume& volume : MountedVolumes())
        wanted.push_back(volume);

    auto& roots = fTop->Children;
    for (size_t i = roots.size(); i-- > 0;) {
        auto same = [&](const TVolume& one) { return one.Path == roots[i]->Path && one.Name == roots[i]->Entry.Name; };
        if (std::any_of(wanted.begin(), wanted.end(), same))
            continue;
        beginRemoveRows({}, int(i), int(i));
        roots.erase(roots.begin() + ptrdiff_t(i));
        endRemoveRows();
    }
    for (size_t i = 0; i < wanted.size(); ++i) {
        if (i < roots.size() && roots[i]->Path == wanted[i].Path)
            continue;
        auto node = std::make_unique<TNode>();
        node->Parent = fTop.get();
        node->Entry.Name = wanted[i].Name;
        node->Entry.HasSubfolders = true;
        node->Entry.Type = &FileTypeOf({}, true);
        node->Path = wanted[i].Path;
        node->IconName = wanted[i].IconName;
        beginInsertRows({}, int(i), int(i));
        roots.insert(roots.begin() + ptrdiff_t(i), std::move(node));
        endInsertRows();
    }
}

void TFolderTreeModel::ForEachRead(TNode* node, const std::function<void(TNode*)>& act)
{
    if (node->IsRead)
        act(node);
    for (size_t i = 0; i < node->Children.size(); ++i)
        ForEachRead(node->Children[i].get(), act);
}

void TFolderTreeModel::Refresh()
{
    MakeRoots();
    ForEachRead(fTop.get(), [this](TNode* node) { Read(node, 0); });
}

void TFolderTreeModel::FoldersChanged()
{
    const TFolderNews news = fWatched.Take();
    for (auto folder = news.Names.begin(); folder != news.Names.end(); ++folder)
        fChanged += folder.key();
    if (!fChangedSoon.isActive())
        fChangedSoon.start();
}

void TFolderTreeModel::Read(TNode* node, int wait)
{
    node->IsRead = true;
    if (!node->Reader) {
        node->Reader = std::make_unique<TFolderReader>();
        node->Reader->OnBatch = [this, node](TFolderBatch&& batch) {
            const bool goes = batch.State == fsMissing && !IsRoot(IndexOf(node)); // or follows, with its own name
            if (!goes && batch.State != fsFailed) // then what is known stays
                Apply(node, batch);
        };
    }
    TFolderRequest request;
    request.Folder = node->Path;
    request.Id = node->Entry.Id;
    request.NonFolders = false;
    request.AskSubfolders = true;
    request.InBatches = false;
    if (VolumeAnswers(node->Path))
        fWatched.Add(node->Path);
    node->Reader->Start(request);
    if (wait > 0)
        node->Reader->Finish(wait);
}

// A row goes with its folder, as in the lists.
void TFolderTreeModel::Apply(TNode* node, const TFolderBatch& batch)
{
    PlaceRenamed();
    auto& children = node->Children;
    TFileEntries before;
    QHash<const TFileEntry*, TNode*> nodes;
    for (const auto& child : children) {
        before.push_back(std::make_shared<const TFileEntry>(child->Entry));
        nodes.insert(before.back().get(), child.get());
    }
    TFileChanges changes = CompareFiles(before, batch.Entries);
    if (batch.State == fsReading)
        changes.Gone.clear(); // they may still be found
    for (const TFileEntryPointer& gone : changes.Gone)
        if (!gone->IsHidden || !gone->File().IsThere()) { // one that was browsed to isn't in what was read
            const int row = IndexOf(nodes.value(gone.get())).row();
            beginRemoveRows(IndexOf(node), row, row);
            children.erase(children.begin() + row);
            endRemoveRows();
        }
    for (const auto& [was, now] : changes.Changed) {
        TNode* const child = nodes.value(was.get());
        if (now->Name != was->Name) {
            SetName(IndexOf(child), now->Name);
            PlaceRenamed();
        }
        SetHasSubfolders(child, now->HasSubfolders);
        child->Entry = *now;
    }
    Insert(node, changes.Added);
    SetHasSubfolders(node, !children.empty());
}

void TFolderTreeModel::SetHasSubfolders(TNode* node, bool has)
{
    if (std::exchange(node->Entry.HasSubfolders, has) != has && node != fTop.get())
        Q_EMIT dataChanged(IndexOf(node), IndexOf(node));
}

// Where none were, nobody has looked into the folder, which so isn't watched.
void TFolderTreeModel::NoteSubfolders(const QModelIndex& index)
{
    SetHasSubfolders(NodeOf(index), true);
}

// Both lists are sorted: those that come to stand together come at once.
void TFolderTreeModel::Insert(TNode* node, const TFileEntries& folders)
{
    const TFileOrder order;
    auto& children = node->Children;
    size_t at = 0;
    for (auto folder = folders.begin(); folder != folders.end();) {
        while (at < children.size() && order(children[at]->Entry, **folder))
            ++at;
        std::vector<std::unique_ptr<TNode>> nodes;
        do {
            auto child = std::make_unique<TNode>();
            child->Parent = node;
            child->Path = (*folder)->Path();
            child->Entry = **folder;
            nodes.push_back(std::move(child));
            ++folder;
        } while (folder != folders.end() && (at == children.size() || order(**folder, children[at]->Entry)));
        const size_t count = nodes.size();
        beginInsertRows(IndexOf(node), int(at), int(at + count) - 1);
        children.insert(children.begin() + ptrdiff_t(at), std::make_move_iterator(nodes.begin()),
            std::make_move_iterator(nodes.end()));
        endInsertRows();
        at += count;
    }
}

QString TFolderTreeModel::Path(const QModelIndex& index) const
{
    return index.isValid() ? NodeOf(index)->Path : QString();
}

TFile TFolderTreeModel::File(const QModelIndex& index) const
{
    return index.isValid() ? TFile { NodeOf(index)->Path, NodeOf(index)->Entry.Id } : TFile();
}

// A folder that isn't listed, because it is hidden or still being read, is added by itself.
TFolderTreeModel::TNode* TFolderTreeModel::Child(TNode* node, const QString& name, int wait)
{
    if (!node->IsRead)
        Read(node, wait);
    const auto isMeant = [&](const auto& one) { return one->Entry.Name == name; };
    auto& children = node->Children;
    if (const auto found = std::ranges::find_if(children, isMeant); found != children.end())
        return found->get();
    TFileEntry entry;
    entry.Name = name;
    entry.Folder = node->Path == QLatin1String("/") ? QString() : node->Path;
    entry.Id = IEIdOfFile(entry.Path());
    entry.IsFolder = entry.HasSubfolders = true;
    entry.IsHidden = name.startsWith(QLatin1Char('.'));
    entry.Type = &FileTypeOf({}, true);
    entry.Key = MakeNameCollator().sortKey(name);
    Insert(node, { std::make_shared<const TFileEntry>(std::move(entry)) });
    return std::ranges::find_if(children, isMeant)->get();
}

QModelIndex TFolderTreeModel::Find(const QString& path, const QModelIndex& near)
{
    auto leadsTo = [&](const TNode* node) {
        return path == node->Path || node->Path == QLatin1String("/") || path.startsWith(node->Path + QLatin1Char('/'));
    };
    TNode* node = nullptr;
    for (QModelIndex up = near; up.isValid() && !node; up = up.parent())
        if (leadsTo(NodeOf(up)))
            node = NodeOf(up);
    if (!node)
        for (const auto& root : fTop->Children)
            if (leadsTo(root.get()) && (!node || root->Path.size() > node->Path.size()))
                node = root.get();
    if (!node)
        return {};
    const QStringList names = path.mid(node->Path.size()).split(QLatin1Char('/'), Qt::SkipEmptyParts);
    QElapsedTimer clock;
    clock.start();
    for (const QString& name : names)
        node = Child(node, name, std::max(0, WaitWhenOpened - int(clock.elapsed())));
    return IndexOf(node);
}

TFolderTreeModel::TNode* TFolderTreeModel::NodeOf(const QModelIndex& index) const
{
    return index.isValid() ? static_cast<TNode*>(index.internalPointer()) : fTop.get();
}

QModelIndex TFolderTreeModel::IndexOf(const TNode* node) const
{
    if (node == fTop.get())
        return {};
    const auto& siblings = node->Parent->Children;
    auto found = std::find_if(siblings.begin(), siblings.end(), [&](const auto& one) { return one.get() == node; });
    return createIndex(int(found - siblings.begin()), 0, node);
}

QModelIndex TFolderTreeModel::index(int row, int column, const QModelIndex& parent) const
{
    const auto& children = NodeOf(parent)->Children;
    return row >= 0 && row < int(children.size()) && column == 0 ? createIndex(row, 0, children[size_t(row)].get())
                                                                 : QModelIndex();
}

QModelIndex TFolderTreeModel::parent(const QModelIndex& index) const
{
    return index.isValid() ? IndexOf(NodeOf(index)->Parent) : QModelIndex();
}

int TFolderTreeModel::rowCount(const QModelIndex& parent) const
{
    return int(NodeOf(parent)->Children.size());
}

bool TFolderTreeModel::hasChildren(const QModelIndex& parent) const
{
    const TNode* node = NodeOf(parent);
    return !node->Children.empty() || (!node->IsRead && node->Entry.HasSubfolders);
}

bool TFolderTreeModel::canFetchMore(const QModelIndex& parent) const
{
    return parent.isValid() && !NodeOf(parent)->IsRead;
}

void TFolderTreeModel::fetchMore(const QModelIndex& parent)
{
    Read(NodeOf(parent), WaitWhenOpened);
}

QVariant TFolderTreeModel::data(const QModelIndex& index, int role) const
{
    if (!index.isValid())
        return {};
    const TNode* node = NodeOf(index);
    switch (role) {
    case Qt::DisplayRole:
    case Qt::EditRole:
        return node->Entry.Name;
    case Qt::DecorationRole:
        return node->IconName.isEmpty() ? FileTypeIcon(*node->Entry.Type) : QIcon::fromTheme(node->IconName);
    case Qt::ToolTipRole:
        return IsRoot(index) ? PlainToolTip(node->Path) : QVariant();
    default:
        return {};
    }
}

bool TFolderTreeModel::setData(const QModelIndex& index, const QVariant& value, int role)
{
    if (role != Qt::EditRole || IsRoot(index) || value.toString() == NodeOf(index)->Entry.Name)
        return false;
    const auto rename = [name = value.toString()](const TFile& folder) { return RenameFile(folder, name); };
    const auto end = [this, folder = QPersistentModelIndex(index), name = value.toString()](const QString& problem) {
        if (!problem.isEmpty())
            Q_EMIT RenameFailed(problem);
        else if (folder.isValid())
            SetName(folder, name);
        return problem.isEmpty();
    };
    const std::optional<QString> problem = RenameInTurn(*this, File(index), rename, end);
    return !problem || end(*problem);
}

// What is open below them stays so. Folders that went elsewhere are found where they are by now.
void TFolderTreeModel::FollowFolders(const TFileMoves& moves)
{
    std::vector<TNode*> folders;
    QStringList paths;
    ForEachRead(fTop.get(), [&](TNode* node) {
        for (const auto& child : node->Children) {
            folders.push_back(child.get());
            paths += child->Path;
        }
    });
    const QStringList now = NewPaths(paths, moves);
    for (size_t i = 0; i < folders.size(); ++i) { // each after the one that it lies in
        const QString& path = now[qsizetype(i)];
        const qsizetype slash = path.lastIndexOf(u'/');
        if (path.isEmpty() || path == folders[i]->Path || path.left(slash) != folders[i]->Entry.Folder
            || folders[i]->Entry.File().IsThere()) // it was read after that
            continue;
        SetName(IndexOf(folders[i]), path.mid(slash + 1));
        PlaceRenamed();
    }
}

void TFolderTreeModel::SetName(const QModelIndex& index, const QString& name)
{
    TNode* node = NodeOf(index);
    SetPath(node, node->Path.left(node->Path.lastIndexOf(QLatin1Char('/')) + 1) + name);
    node->Entry.Key = MakeNameCollator().sortKey(node->Entry.Name);
    fRenamed = index;
    QTimer::singleShot(PlaceAfter, this, &TFolderTreeModel::PlaceRenamed);
    if (node->Parent->Reader && node->Parent->Reader->Reading()) // it may have found the old name
        Read(node->Parent, 0);
    Q_EMIT dataChanged(index, index);
}

void TFolderTreeModel::SetPath(TNode* node, const QString& path)
{
    const qsizetype slash = path.lastIndexOf(QLatin1Char('/'));
    node->Path = path;
    node->Entry.Folder = path.left(slash);
    node->Entry.Name = path.mid(slash + 1);
    for (const auto& child : node->Children)
        SetPath(child.get(), path + QLatin1Char('/') + child->Entry.Name);
    if (node->IsRead)
        Read(node, 0);
}

// A click that ended the typing of the name has met what was seen by now.
void TFolderTreeModel::PlaceRenamed()
{
    const QModelIndex index = std::exchange(fRenamed, {});
    if (!index.isValid())
        return;
    const TNode* node = NodeOf(index);
    auto& siblings = node->Parent->Children;
    const int row = index.row();
    const int before = int(std::ranges::count_if(
        siblings, [node](const auto& one) { return one.get() != node && TFileOrder()(one->Entry, node->Entry); }));
    if (before == row)
        return;
    beginMoveRows(index.parent(), row, row, index.parent(), before < row ? before : before + 1);
    const auto from = siblings.begin() + row, to = siblings.begin() + before;
    if (before < row)
        std::rotate(to, from, from + 1);
    else
        std::rotate(from, from + 1, to + 1);
    endMoveRows();
}

Qt::ItemFlags TFolderTreeModel::flags(const QModelIndex& index) const
{
    if (!index.isValid())
        return Qt::NoItemFlags;
    Qt::ItemFlags flags = Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsDropEnabled;
    return IsRoot(index) ? flags : flags | Qt::ItemIsEditable | Qt::ItemIsDragEnabled;
}

QMimeData* TFolderTreeModel::mimeData(const QModelIndexList& indexes) const
{
    QList<TFile> folders;
    for (const QModelIndex& index : indexes)
        folders += File(index);
    return MakeDragData(folders);
}

QStringList TFolderTreeModel::mimeTypes() const
{
    return { QStringLiteral("text/uri-list") };
}
