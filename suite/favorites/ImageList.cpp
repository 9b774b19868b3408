#include "suite/favorites/ImageList.h"

#include "controls/commands/KeptNames.h"
#include "controls/commands/MovedFiles.h"
#include "controls/widgets/ProgressWindow.h"
#include "imaging/io/registry/FileFormats.h"
#include "platform/Volumes.h"
#include "suite/application/Extensions.h"
#include "suite/launch/ListFiles.h"
#include "suite/launch/PathList.h"

#include <QDropEvent>
#include <QFileInfo>
#include <QMimeData>
#include <QTimer>

TImageList::TImageList(TCommands& commands, const QString& emptyText)
    : TEntryList(emptyText)
{
    setObjectName("JvListBox1");
    fOpenDialog.Title = tr("Add Selected Files in to List");
    fOpenDialog.Filter = ImageDialogFilter();
    fOpenDialog.MultiSelect = true;

    const TCondition filled = [this] { return Count() > 0; }, selected = [this] { return SelectionCount() > 0; };
    commands.Add({
        { "LoadFavorites1", tr("Load Favorites"), "document-open", {},
            [this] {
                const QStringList loaded = LoadListFile(*window(), tr("Load Favorites"));
                fSaved.unite({ loaded.begin(), loaded.end() });
                AddEntries(loaded);
            },
            Always, {}, {}, tr("Load VFL-File") },
        { "SaveFavorites1", tr("Save Favorites"), "document-save", {},
            [this] {
                if (SaveListFile(*window(), tr("Save Favorites"), Entries()))
                    SetSaved();
            },
            filled, {}, {}, tr("Save VFL-File") },
        { "AddToList1", tr("A&dd to List"), "list-add", {}, [this] { AddToListClick(); }, Always, {}, {},
            fOpenDialog.Title },
        { "ClearAll1", tr("Clear &All"), "edit-clear-list", {}, [this] { SetEntries({}); }, filled, {}, {},
            tr("Clear List") },
        { "ClearSelection1", tr("Clear Se&lection"), "list-remove", { Qt::Key_Delete }, [this] { DeleteSelected(); },
            selected, {}, {}, tr("Clear Selected Image from the List") },
        { "MoveUp1", tr("Move Selected Up"), "go-up", {}, [this] { MoveSelected(-1); }, selected },
        { "MoveDown1", tr("Move Selected Down"), "go-down", {}, [this] { MoveSelected(1); }, selected },
        { "SelectAll1", tr("Select All"), "edit-select-all", { Qt::CTRL | Qt::Key_A }, [this] { selectAll(); },
            filled },
    });
    commands.LimitKeysTo(*this, { "ClearSelection1" });
    commands.RepeatWhileHeld({ "MoveUp1", "MoveDown1" });
    connect(this, &TEntryList::Changed, &commands, &TCommands::UpdateSoon);
    FollowMovedFiles(*this);
}

void WatchFoldersOf(TEntryList& list)
{
    QObject::connect(&list, &TEntryList::Changed, &list,
        [&list, last = QStringList(), names = std::make_shared<TKeptNames>()]() mutable {
            if (const QStringList entries = list.Entries(); std::exchange(last, entries) != entries)
                names->Set(ListEntryPaths(entries));
        });
}

void FollowMovedFiles(TEntryList& list)
{
    WatchFoldersOf(list);
    QObject::connect(&MovedFiles(), &TMovedFiles::Moved, &list,
        [&list](const TFileMoves& moves) { list.Rewrite(FollowedEntries(list.Entries(), moves)); });
}

QStringList TImageList::Paths() const
{
    return ListEntryPaths(Entries());
}

int TImageList::UnsavedCount() const
{
    const QStringList entries = Entries();
    return int(std::ranges::count_if(entries, [this](const QString& entry) { return !fSaved.contains(entry); }));
}

void TImageList::SetSaved()
{
    const QStringList entries = Entries();
    fSaved = { entries.begin(), entries.end() };
}

QStringList TImageList::SelectedPaths() const
{
    const QStringList entries = Entries();
    QStringList paths;
    for (const int row : SelectedRows())
        paths += ListEntryPath(entries[row]);
    return paths;
}

QString TImageList::SelectedPath() const
{
    return ListEntryPath(Entries().value(ChosenRow()));
}

void TImageList::AddEntries(QStringList entries)
{
    entries.removeIf([](const QString& entry) {
        return IEMatchesPatterns(IEExtractFileExt(entry), "*.AVI;*.MPE;*.MPG;*.MPEG;*.WMV");
    });
    if (!entries.isEmpty())
        Append(entries);
}

void TImageList::AddImages(QStringList paths)
{
    paths.removeIf([](const QString& path) { return !IsKnownImageFormat(path); });
    AddEntries(ListablePaths(window(), fOpenDialog.Title, paths));
}

void TImageList::SelectWhere(const std::function<bool(const QString& path)>& wanted)
{
    const QStringList paths = Paths();
    QItemSelection selection;
    for (int row = 0; row < paths.size(); ++row) {
        const int first = row;
        while (row < paths.size() && wanted(paths[row]))
            ++row;
        if (row > first)
            selection.select(model()->index(first, 0), model()->index(row - 1, 0));
    }
    selectionModel()->select(selection, QItemSelectionModel::ClearAndSelect);
}

void TImageList::SelectMissing()
{
    QStringList missing = ReachablePaths(Paths());
    const auto look = [&missing](TWorker& worker) {
        missing.removeIf([&](const QString& path) { return worker.Stopped() || QFileInfo(path).isFile(); });
    };
    if (!WaitWithProgress(window(), tr("Looking for the files"), look))
        missing.clear();
    SelectWhere([gone = QSet(missing.begin(), missing.end())](const QString& path) { return gone.contains(path); });
}

void TImageList::AcceptFiles(QDragEnterEvent& event)
{
    event.setDropAction(Qt::CopyAction); // after a move the source would delete the files
    event.setAccepted(event.mimeData()->hasUrls());
}

void TImageList::AddDropped(QDropEvent& event)
{
    QStringList paths;
    for (const QUrl& address : event.mimeData()->urls())
        if (!IsFolderThere(address.toLocalFile()))
            paths += address.toLocalFile();
    event.setDropAction(Qt::CopyAction);
    event.accept();
    QTimer::singleShot(0, this, [this, paths] { AddImages(paths); }); // a message mustn't hold the drag
}

void TImageList::AddToListClick()
{
    fOpenDialog.FileName.clear();
    if (!fOpenDialog.Execute(window()))
        return;
    fOpenDialog.Files.sort(Qt::CaseInsensitive);
    AddEntries(ListablePaths(window(), fOpenDialog.Title, fOpenDialog.Files));
}
