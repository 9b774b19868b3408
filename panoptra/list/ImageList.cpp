#include "panoptra/list/ImageList.h"

#include "imaging/io/registry/FileFormats.h"
#include "suite/application/Extensions.h"
#include "suite/launch/ListFiles.h"
#include "suite/launch/PathList.h"

TImageList::TImageList(TCommands& commands)
    : TEntryList(tr("Add pictures to the list, or drop them here.\nA click on one shows it in the image windows."))
{
    setObjectName("JvListBox1");
    fOpenDialog.Title = tr("Add Selected Files in to List");
    fOpenDialog.Filter = ImageDialogFilter();
    fOpenDialog.MultiSelect = true;

    const TCondition filled = [this] { return Count() > 0; }, selected = [this] { return SelectionCount() > 0; };
    commands.Add({
        { "LoadFavorites1", tr("Load Favorites"), "document-open", {},
            [this] { AddEntries(LoadListFile(*window(), tr("Load Favorites"))); }, Always, {}, {},
            tr("Load VFL-File") },
        { "SaveFavorites1", tr("Save Favorites"), "document-save", {},
            [this] { SaveListFile(*window(), tr("Save Favorites"), Entries()); }, filled, {}, {}, tr("Save VFL-File") },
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
    connect(this, &TEntryList::Changed, &commands, &TCommands::UpdateSoon);
}

QStringList TImageList::Paths() const
{
    QStringList paths = Entries();
    std::ranges::transform(paths, paths.begin(), ListEntryPath);
    return paths;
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
    entries.removeIf(
        [](const QString& entry) { return IEMatchesPatterns(IEExtractFileExt(entry), "*.avi;*.mpg;*.mpeg;*.wmv"); });
    if (!entries.isEmpty())
        Append(entries);
}

void TImageList::AddImages(QStringList paths)
{
    paths.removeIf([](const QString& path) { return !IsKnownImageFormat(path); });
    AddEntries(ListablePaths(window(), fOpenDialog.Title, paths));
}

void TImageList::AddToListClick()
{
    fOpenDialog.FileName.clear();
    if (!fOpenDialog.Execute(window()))
        return;
    fOpenDialog.Files.sort(Qt::CaseInsensitive);
    AddEntries(ListablePaths(window(), fOpenDialog.Title, fOpenDialog.Files));
}
