#include "carrowby/browse/FolderSource.h"

#include "carrowby/list/FolderListing.h"
#include "carrowby/options/Controls.h"
#include "carrowby/show/ShowCommands.h"
#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "platform/IniStore.h"
#include "platform/SettingsFolders.h"
#include "platform/Volumes.h"
#include "suite/finder/Criteria.h"
#include "suite/finder/Masks.h"
#include "suite/launch/CustomShows.h"
#include "suite/launch/PathList.h"

#include <QComboBox>
#include <QFileDialog>
#include <QLineEdit>
#include <QMenu>
#include <QToolButton>

namespace {

constexpr QStringView FolderKey = u"Folder", HistoryKey = u"Edit_CurrentFolders_Items";
constexpr int HistoryLength = 50;

QString StoredFolders()
{
    return CarrowbyIni().ReadString(DefaultSection, FolderKey);
}

QString NoImages()
{
    return TFolderSource::tr("No Images Found: Browse to select image directory or load custom show");
}

QToolButton* MakeToolButton(QAction& action, Qt::ToolButtonStyle style = Qt::ToolButtonTextOnly)
{
    auto* button = new QToolButton;
    button->setDefaultAction(&action);
    button->setToolButtonStyle(style);
    button->setMinimumWidth(28);
    return button;
}

} // namespace

TFolderSource::TFolderSource(TCommands& commands, TCarrowbyOptions& options, TShow& show)
    : fCommands(commands)
    , fOptions(options)
    , fShow(show)
{
    TakeFolders(StoredFolders());
    AddCommands();
    if (!options.SetBrowsingFilter)
        ClearListOnlyFilters();
    OnChangeOf(options.SetBrowsingFilter, this, [this] {
        if (fOptions.SetBrowsingFilter || fOptions.ListOnlyNewest.Minutes() + fOptions.ListOnlyLast.Minutes() == 0)
            return;
        ClearListOnlyFilters();
        ReloadFolders();
    });
    OnChangeOf(options.WatchFolderChanges, this, [this] { WatchFolderChangesClick(); });
    connect(&fWatch, &TFolderWatch::Changed, this, &TFolderSource::WatchedFolderChanged);
    connect(&MovedFiles(), &TMovedFiles::Moved, this, &TFolderSource::FollowFolders);
    connect(&fWatch, &TFolderWatch::Gone, this, [this] {
        MovedFiles().Tell({}); // it may only have another name, under which it is listed then
        if (FolderPaths().value(0) == fListedFolders.value(0))
            ReloadFolders();
    });
    connect(&show, &TShow::ListReplaced, this, [&show] {
        if (show.List().Count() > 0)
            TakeBackFailures(tr("Browse"), NoImages(), {});
    });
    fListing.OnFailure = [this](const QString& reason) {
        fCommands.Window().unsetCursor();
        ShowWarning(&fCommands.Window(), tr("Browse"), tr("The folders could not be listed."), reason);
    };
    fComparing.OnFailure = fListing.OnFailure;

    fSettingsWatch.Watch(SettingsFolder());
    connect(&fSettingsWatch, &TFolderWatch::Changed, this, &TFolderSource::PollFolderKey);
    fPoll.callOnTimeout(this, &TFolderSource::PollFolderKey);
    fPoll.start(500);
}

void TFolderSource::AddCommands()
{
    const TCondition stopped = [this] { return !fShow.Running(); };
    fCommands.Add({
        { "SelectFolder", tr("Select Folder..."), "folder-open", {}, [this] { SelectFolderClick(); }, stopped },
        { "ReloadFolders", tr("Reload"), "view-refresh", {}, [this] { ReloadFolders(); } },
        { "CurrentFolders_Add", "+", "", {}, [this] { ChangeHistory(true); }, {}, {}, {}, tr("Add to the History") },
        { "CurrentFolders_Remove", "-", "", {}, [this] { ChangeHistory(false); }, {}, {}, {},
            tr("Remove from the History") },
    });
    AddOptionCommand(fCommands, fOptions.SubFolders, stopped);
    AddOptionCommand(fCommands, fOptions.AppendToCurrentFolders);
    AddOptionCommand(fCommands, fOptions.WatchFolderChanges);
    AddOptionCommand(
        fCommands, fOptions.AutoStartShowafterFolderChanges, [this] { return fOptions.WatchFolderChanges.Value(); });
    AddFilterMenu(fOptions.ListOnlyNewest);
    AddFilterMenu(fOptions.ListOnlyLast);
    fCommands.AddMenu({ "ReloadPopupMenu", {}, "",
        { "ReloadFolders", "", "WatchFolderChanges", "AutoStartShowafterFolderChanges", "", "ListOnlyNewest",
            "ListOnlyLast" } });
}

void TFolderSource::AddFilterMenu(TListOnlyOptions& filter)
{
    TCommandNames names;
    for (size_t i = 0; i < filter.Items.size(); ++i) {
        const TCheckOption& item = filter.Items[i];
        names += item.Name.toLatin1();
        const auto choose = [this, &filter, i] {
            ClearListOnlyFilters();
            filter.SetMinutes(TListOnlyOptions::Choices[i]);
            ReloadFolders();
        };
        fCommands.Add({ names.last(), item.Caption, "", {}, choose, Always, [&item] { return item.Value(); }, Always,
            {}, "ListOnly" });
    }
    QMenu& menu = fCommands.AddMenu({ filter.Menu.Name.toLatin1(), filter.Menu.Caption, "", names,
        [this] { return fOptions.SetBrowsingFilter.Value(); } });
    menu.menuAction()->setCheckable(true);
    filter.Menu.Watch(&menu, [&menu, &filter] { menu.menuAction()->setChecked(filter.Menu); });
}

void TFolderSource::ClearListOnlyFilters()
{
    fOptions.ListOnlyNewest.SetMinutes(0);
    fOptions.ListOnlyLast.SetMinutes(0);
}

QWidget* TFolderSource::MakePage()
{
    fCurrentFolders = new QComboBox;
    fCurrentFolders->setObjectName("Edit_CurrentFolders");
    fCurrentFolders->setEditable(true);
    fCurrentFolders->setInsertPolicy(QComboBox::NoInsert);
    fCurrentFolders->setCompleter(nullptr);
    fCurrentFolders->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    fCurrentFolders->setMinimumContentsLength(60);
    fCurrentFolders->addItems(CarrowbyIni().ReadList(OptionsSection, HistoryKey));
    fCurrentFolders->setEditText(fFolders);
    fCurrentFolders->lineEdit()->setPlaceholderText(tr("Folders, separated by \";\""));
    fCommands.SetPopupMenu(*fCurrentFolders, "ReloadPopupMenu");
    const auto take = [this] {
        if (fCurrentFolders->currentText() != fFolders && fCurrentFolders->isVisible())
            SetFolders(fCurrentFolders->currentText());
    };
    connect(fCurrentFolders->lineEdit(), &QLineEdit::editingFinished, this, take);
    connect(fCurrentFolders->lineEdit(), &QLineEdit::returnPressed, this, [this] { // also where it names the same
        if (fShow.Source() == ssCustomShow && !fShow.Running() && !fCurrentFolders->currentText().isEmpty())
            SetFolders(fCurrentFolders->currentText());
    });
    connect(fCurrentFolders, &QComboBox::activated, this, [this] { SetFolders(fCurrentFolders->currentText()); });

    QToolButton* select = MakeToolButton(fCommands["SelectFolder"], Qt::ToolButtonTextBesideIcon);
    select->setMenu(&fCommands.Menu("ReloadPopupMenu"));
    select->setPopupMode(QToolButton::MenuButtonPopup);
    QWidget* subFolders = MakeControl(fOptions.SubFolders);
    connect(&fShow, &TShow::Changed, subFolders, [this, subFolders] { subFolders->setEnabled(!fShow.Running()); });
    return MakeSettingsPage({ MakeColumn({
        MakeRow({ fCurrentFolders, MakeToolButton(fCommands["CurrentFolders_Add"]),
            MakeToolButton(fCommands["CurrentFolders_Remove"]) }),
        MakeRow({ select, MakeToolButton(fCommands["AppendToCurrentFolders"]), subFolders,
            MakeControl(fOptions.SetBrowsingFilter) }),
    }) });
}

QStringList TFolderSource::FolderPaths() const
{
    TFileCriteria files;
    files.Location = fFolders;
    QStringList paths;
    for (const TTargetPath& target : files.TargetPaths().Items)
        paths += target.Folder;
    return paths;
}

void TFolderSource::SelectFolderClick()
{
    QWidget* const window = &fCommands.Window();
    const QString title = tr("Select Folder");
    const QString chosen = WaitForAnswer([&] {
        return QFileDialog::getExistingDirectory(window, title,
            FolderToBegin(FolderPaths().value(FolderPaths().size() - 1)),
            QFileDialog::ShowDirsOnly | QFileDialog::ReadOnly);
    });
    if (chosen.isEmpty() || ListablePaths(window, title, { chosen }).isEmpty())
        return;
    const bool append = fOptions.AppendToCurrentFolders && !fFolders.isEmpty();
    SetFolders((append ? fFolders + u';' : QString()) + LocationOfFolder(chosen));
}

void TFolderSource::ChangeHistory(bool add)
{
    const QString text = fCurrentFolders->currentText();
    QStringList history;
    for (int i = 0; i < fCurrentFolders->count(); ++i)
        history += fCurrentFolders->itemText(i);
    if (!add)
        history.removeOne(text);
    else if (!text.isEmpty())
        history = QStringList(text) + history.mid(0, HistoryLength - 1);
    fCurrentFolders->clear();
    fCurrentFolders->addItems(history);
    fCurrentFolders->setEditText(text);
    CarrowbyIni().WriteList(OptionsSection, HistoryKey, history);
}

void TFolderSource::TakeFolders(const QString& folders)
{
    fFolders = folders;
    QStringList paths = FolderPaths();
    for (QString& path : paths)
        path.chop(1);
    fNames.Set(paths);
    if (fCurrentFolders)
        fCurrentFolders->setEditText(folders);
}

void TFolderSource::SetFolders(const QString& folders)
{
    TakeFolders(folders);
    ReloadFolders();
}

// The show follows its pictures by itself.
void TFolderSource::FollowFolders(const TFileMoves& moves)
{
    const QStringList before = SplitDelimitedList(fFolders, u';', Qt::CaseSensitive);
    QStringList entries = before;
    for (const QString& folder : FolderPaths()) {
        const QString path = folder.chopped(1), now = NewPath(path, moves);
        for (qsizetype i = 0; i < before.size() && now != path; ++i) // two may have exchanged their names
            if (before[i] == LocationOfFolder(path) || before[i] == LocationOfFolder(folder))
                entries[i] = LocationOfFolder(now);
    }
    if (entries == before)
        return;
    TakeFolders(entries.join(u';'));
    StoreFolders();
    if (!fListedFolders.isEmpty())
        WatchedFolderChanged();
}

void TFolderSource::StoreFolders() const
{
    if (!fIsApart && StoredFolders() != fFolders)
        CarrowbyIni().WriteString(DefaultSection, FolderKey, fFolders);
}

void TFolderSource::PollFolderKey()
{
    const QString stored = StoredFolders();
    if (fIsApart || stored == fFolders)
        return;
    SetFolders(stored);
    Q_EMIT HandedOver();
}

void TFolderSource::ReloadFolders()
{
    StoreFolders();
    List();
    if (!fIsApart)
        PutCustomShowAside();
}

void TFolderSource::List(const TListPlace& after)
{
    fStartWhenListed = false;
    if (!fIsApart)
        fOptions.BringStyleBack();
    fCommands.Window().setCursor(Qt::BusyCursor);
    fComparing.Abandon();
    fListing.Start(Listing(), [this, after, folders = fFolders](const TFolderListing& listing) {
        MovedFiles().Tell({}); // a folder that is renamed meanwhile looks empty
        fFolders == folders ? Listed(listing, after) : List(after);
    });
    fShow.SetPictures({}, ssFolders);
}

std::function<TFolderListing(TWorker&)> TFolderSource::Listing() const
{
    const TListingWish wish { fFolders, fOptions.SubFolders, fOptions.ListOnlyNewest.Minutes(),
        fOptions.ListOnlyLast.Minutes() };
    return [wish](TWorker& worker) { return ListFolderImages(wish, worker.StopFlag()); };
}

// Most changes, such as a rating, leave the same pictures there: then the show goes on.
void TFolderSource::WatchedFolderChanged()
{
    constexpr int LookAgain = 200; // milliseconds
    if (Busy())
        return List();
    fComparing.Start(Listing(), [this, folders = fFolders](const TFolderListing& listing) {
        MovedFiles().Tell({});
        if (fFolders != folders)
            return; // they are being listed again
        if (listing.Pictures == fShow.List().Entries())
            return KeepWatching(listing.Folders);
        if (fShow.Preparing()) // else a photo that takes long to read never comes up while others arrive
            return QTimer::singleShot(LookAgain, this, [this] {
                if (!fListedFolders.isEmpty())
                    WatchedFolderChanged();
            });
        fStartWhenListed = fOptions.AutoStartShowafterFolderChanges;
        Listed(listing, {});
    });
}

void TFolderSource::StartWhenListed()
{
    fStartWhenListed = Busy();
    if (!Busy())
        fShow.Start();
}

void TFolderSource::Leave()
{
    fListing.Abandon();
    fComparing.Abandon();
    fCommands.Window().unsetCursor();
    fListedFolders.clear();
    fOptions.WatchFolderChanges = false;
}

void TFolderSource::Listed(const TFolderListing& listing, const TListPlace& after)
{
    fCommands.Window().unsetCursor();
    KeepWatching(listing.Folders);
    const bool starts = std::exchange(fStartWhenListed, false);
    if (starts && fShow.Running() && !listing.Pictures.isEmpty()) {
        fShow.GoOnWith(listing.Pictures);
    } else {
        fShow.SetPictures(listing.Pictures, ssFolders, after);
        if (starts)
            fShow.Start();
    }

    if (std::exchange(fUnlistable, listing.Unlistable) != listing.Unlistable && !fOptions.SuppressImageLoadingWarnings)
        ListablePaths(&fCommands.Window(), tr("Browse"), listing.Unlistable);
    if (listing.Pictures.isEmpty() && !fOptions.SuppressNoImagesFound)
        ReportNoImages();
}

// Who begins to watch lists once more.
void TFolderSource::KeepWatching(const QStringList& folders)
{
    if (std::exchange(fListedFolders, folders) != folders || FolderPaths().size() > 1)
        WatchFolderChangesClick();
}

void TFolderSource::ReportNoImages()
{
    ShowInformation(&fCommands.Window(), tr("Browse"), NoImages());
}

void TFolderSource::WatchFolderChangesClick()
{
    if (FolderPaths().size() > 1)
        fOptions.WatchFolderChanges = false;
    const bool watch = fOptions.WatchFolderChanges;
    if (!fWatch.Watch(watch ? fListedFolders.value(0) : QString()) || !watch)
        return;
    for (const QString& folder : fListedFolders.mid(1))
        fWatch.WatchAlso(folder);
    WatchedFolderChanged(); // perhaps, since they were listed
}
