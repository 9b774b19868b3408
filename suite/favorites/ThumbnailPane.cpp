#include "suite/favorites/ThumbnailPane.h"

#include "controls/commands/Messages.h"
#include "controls/commands/MovedFiles.h"
#include "platform/Volumes.h"
#include "suite/favorites/ImageList.h"

#include <QFileInfo>
#include <QScreen>
#include <QSplitter>

TThumbnailPane::TThumbnailPane(TCommands& commands, TImageList& list)
    : fList(list)
{
    setObjectName("VirtualExplorerEasyListview1");
    setMinimumWidth(180);
    SetEmptyText(tr("None of the files in the list is there."));
    hide();
    commands.Add({
        { "BrowseAll1", tr("&Browse All"), "view-list-icons", { Qt::CTRL | Qt::Key_B },
            [this] { fIsCurrent ? Close() : Open(); }, [this] { return fList.Count() > 0; },
            [this] { return fIsCurrent; }, {}, tr("Show Images as Thumbnails") },
        { "Reload1", tr("Reload"), "view-refresh", { Qt::CTRL | Qt::Key_R }, [this] { Fill(); },
            [this] { return fIsCurrent && fList.SelectionCount() > 0; }, {}, {}, tr("Reload Thumbnail(s)") },
    });
    connect(this, &TZidarUdMView::ImageSelect, this, &TThumbnailPane::ChooseInList);
    connect(&list, &TEntryList::Changed, this, [this] {
        if (fList.Count() == 0)
            Close();
        fIsCurrent &= fList.Count() == fEntryCount;
        ShowChoice();
    });
    connect(&MovedFiles(), &TMovedFiles::Moved, this, [this](const TFileMoves& moves) {
        QStringList paths = NewPaths(fPaths, moves);
        paths.removeAll(QString());
        if (paths != fPaths)
            Load(ReachablePaths(paths));
    });
    connect(&fWatch, &TFolderWatch::Changed, this, &TThumbnailPane::FollowFiles);
}

void TThumbnailPane::Open()
{
    if (!isHidden())
        return Fill();
    QWidget& form = *window();
    fWindowBefore = form.geometry();
    const QRect frame = form.frameGeometry(), desktop = Room ? Room() : screen()->availableGeometry();
    if (!form.isMaximized())
        form.setGeometry(QRect(desktop.topLeft() + (fWindowBefore.topLeft() - frame.topLeft()),
            desktop.size() - (frame.size() - fWindowBefore.size())));
    show();
    static_cast<QSplitter*>(parentWidget())->setSizes({ desktop.width(), desktop.width() });
    Fill();
}

void TThumbnailPane::Close()
{
    if (isHidden())
        return;
    hide();
    Load({});
    fIsCurrent = false;
    if (!window()->isMaximized())
        window()->setGeometry(fWindowBefore);
}

void TThumbnailPane::Fill()
{
    const THourglass hourglass;
    fIsCurrent = true;
    fEntryCount = fList.Count();
    fList.selectAll();
    QStringList paths = ReachablePaths(fList.Paths());
    paths.removeIf([](const QString& path) { return !QFileInfo::exists(path); });
    if (SortedByName)
        std::ranges::stable_sort(paths, {}, [](const QString& path) { return path.section('/', -1).toCaseFolded(); });
    Load(paths);
}

void TThumbnailPane::Load(const QStringList& paths)
{
    fPaths = paths;
    WatchFolders();
    Clear();
    MIO().AutoAdjustDPI = MIO().EnableAdjustOrientation = true;
    MIO().LoadFromFiles(paths, false, true);
    ShowChoice();
}

void TThumbnailPane::WatchFolders()
{
    QSet<QString> folders;
    fStamps.clear();
    for (const QString& path : std::as_const(fPaths)) {
        fStamps.push_back(IEStampOfFile(path));
        folders += QFileInfo(path).path();
    }
    fWatch.Watch(folders.values().value(0));
    for (const QString& folder : std::as_const(folders))
        fWatch.WatchAlso(folder);
}

void TThumbnailPane::FollowFiles()
{
    const QStringList reachable = ReachablePaths(fPaths);
    if (reachable != fPaths)
        return Load(reachable);
    for (int i = 0; i < ImageCount(); ++i)
        if (const TFileStamp stamp = IEStampOfFile(fPaths[i]); stamp != std::exchange(fStamps[size_t(i)], stamp))
            UpdateImage(i);
}

// Commands act on the list, also when its entry has gone since.
void TThumbnailPane::ChooseInList(int index)
{
    const qsizetype row = fList.Paths().indexOf(fPaths.value(index));
    if (row < 0)
        return fList.clearSelection();
    fList.Choose(int(row));
    fList.scrollTo(fList.currentIndex(), QAbstractItemView::PositionAtTop);
}

void TThumbnailPane::ShowChoice()
{
    if (fList.SelectionCount() != 1)
        Deselect();
    else if (const QString path = fList.SelectedPath(); path != fPaths.value(SelectedImage()))
        SetSelectedImage(int(fPaths.indexOf(path)));
}
