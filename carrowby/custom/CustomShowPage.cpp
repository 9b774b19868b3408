#include "carrowby/custom/CustomShowPage.h"

#include "carrowby/browse/FolderSource.h"
#include "carrowby/custom/CustomShowEditor.h"
#include "carrowby/list/CustomShowLine.h"
#include "controls/commands/Messages.h"
#include "controls/widgets/EntryList.h"
#include "platform/SettingsFolders.h"
#include "suite/favorites/ImageList.h"
#include "suite/launch/PathList.h"

#include <QBoxLayout>
#include <QDir>
#include <QKeyEvent>
#include <QToolBar>

namespace {

bool HaveSettings(const QStringList& entries)
{
    return std::ranges::any_of(entries, [](const QString& entry) { return CustomShowSettings(entry).has_value(); });
}

} // namespace

TCustomShowPage::TCustomShowPage(TCommands& commands, TCarrowbyOptions& options, TShow& show, TFolderSource& folders)
    : fOptions(options)
    , fShow(show)
    , fFolders(folders)
    , fEntryList(new TEntryList(tr("Mark images during a show, or load or edit a list under \"More\".")))
{
    fEntryList->setObjectName("CustomShowListBox1");
    fEntryList->setSelectionMode(QAbstractItemView::SingleSelection);
    fEntryList->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Ignored); // the other pages give the height
    fEntryList->installEventFilter(this);
    connect(fEntryList, &TEntryList::Changed, &commands, &TCommands::UpdateSoon);
    WatchFoldersOf(*fEntryList);
    ExpectFollowedMoves();
    connect(fEntryList, &TEntryList::Changed, this, [this] { fKeeper.Watch(); });
    connect(&MovedFiles(), &TMovedFiles::Moved, this, &TCustomShowPage::FollowFiles);
    AddCommands(commands);
    MakeLayout(commands);
}

void TCustomShowPage::AddCommands(TCommands& commands)
{
    const TCondition stopped = [this] { return !fShow.Running(); };
    const TCondition usable = [this] { return HasEntries() && !fShow.Running(); };
    commands.Add({
        { "MarkImage1", tr("&Mark Image"), "bookmark-new", { Qt::Key_Space }, [this] { MarkImage1Click(); },
            [this] { return fShow.HasImage() && !Applied(); } },
        { "CreateCustomButton1", tr("&Apply"), "dialog-ok-apply", {},
            [this] { fStored.isEmpty() ? Apply(false) : Adopt(false); }, // the former are images that were just marked
            [this] { return !Applied(); }, {}, usable, tr("Enable Custom Show and Create List") },
        { "LoadCustomShow1", tr("Load Custom Show"), "document-open", {}, [this] { LoadCustomShow1Click(); }, stopped },
        { "SaveCustomShow1", tr("Save Custom Show"), "document-save", {},
            [this] {
                if (!SaveListFile(*window(), tr("Save Custom Show"), Entries(), CustomShowFilter))
                    return;
                fMarked = 0;
                fSaved = Entries();
            },
            usable },
        { "ListEditor1", tr("Custom Show List Editor"), "document-edit", {}, [this] { ListEditor1Click(); } },
        { "ClearCustomShow1", tr("Clear Custom Show"), "edit-clear-list", {},
            [this] {
                if (const QStringList asked = Entries();
                    Confirm(window(), tr("Custom Show"), tr("Clear the custom show?"),
                        tr("Images in the list: %1").arg(asked.size()), tr("C&lear"))
                    && Entries() == asked)
                    ClearCustomShow1Click();
            },
            usable },
    });
    commands.AddMenu({ "CustomShowMenu1", tr("More"), "application-menu",
        { "LoadCustomShow1", "SaveCustomShow1", "", "ListEditor1", "", "ClearCustomShow1" }, Always, {},
        tr("Custom Show Menu") });
    commands.SetPopupMenu(*fEntryList, "CustomShowMenu1");
}

void TCustomShowPage::MakeLayout(TCommands& commands)
{
    QToolBar* bar = MakeToolBar("CustomShowToolBar", tr("Custom Show"));
    bar->setOrientation(Qt::Vertical);
    bar->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    commands.Fill(*bar, { "CustomShowMenu1", "CreateCustomButton1" });
    auto* layout = new QHBoxLayout(this);
    layout->addWidget(fEntryList, 1);
    layout->addWidget(bar);
}

QStringList TCustomShowPage::Entries() const
{
    return fEntryList->Entries();
}

bool TCustomShowPage::HasEntries() const
{
    return fEntryList->Count() > 0;
}

QString TCustomShowPage::StoredFile()
{
    return SettingsFile(CustomShowList);
}

bool TCustomShowPage::Applied() const
{
    return fShow.Source() == ssCustomShow;
}

void TCustomShowPage::ApplyStored()
{
    const QStringList stored = ReadListFile(StoredFile());
    if (!Applied() || stored != Entries()) {
        if (!Replace(stored))
            return Refuse(stored);
        fStored = stored;
        if (!HaveSettings(stored))
            fOptions.BringStyleBack();
        Apply(fShow.List().Count() > 0); // the place in another list says nothing of this one
    }
    Play();
}

// The next start finds the user's own show as it was. Marked images alone are nowhere yet.
void TCustomShowPage::Refuse(const QStringList& entries)
{
    const auto lock = LockShows();
    if (fStored.isEmpty() || !HoldsEntries(CustomShowList, entries))
        return;
    PutCustomShowAside();
    if (!Applied())
        return;
    WriteUnicodePathList(StoredFile(), fStored);
    ForgetCustomShow(fStored);
}

void TCustomShowPage::TakeKept()
{
    if (const QString kept = SettingsFile(KeptCustomShowList); !HasEntries() && QFile::exists(kept))
        RunGuarded(window(), tr("Custom Show"), [&] {
            fStored = ReadListFile(kept);
            fEntryList->SetEntries(fStored);
        });
}

void TCustomShowPage::ApplyListFile(const QString& path)
{
    if (!Replace(ReadListFile(path, window())))
        return;
    fStored.clear(); // it doesn't go on from that one, which is kept
    fSaved = Entries();
    PreferOwnSettings();
    Apply(true);
    if (HasEntries())
        Store();
    Play();
}

// Whoever hands over a show wants to see it. What is put together here stands until it is started.
void TCustomShowPage::Play()
{
    if (fOptions.Auto && !fShow.Running())
        fShow.Start();
}

bool TCustomShowPage::Replace(const QStringList& entries)
{
    if (entries != Entries() && !MayReplace())
        return false;
    fEntryList->SetEntries(entries);
    fMarked = 0;
    fReplaced = true;
    return true;
}

// A show whose images have settings is as much work as marked images are.
bool TCustomShowPage::MayReplace()
{
    const QStringList entries = Entries();
    const bool isWork = entries != fSaved && HaveSettings(entries);
    if (fMarked > 0 || !isWork)
        return MayForgetMarked(
            tr("Another list is to be shown. Replace the images that you have marked?"), tr("&Replace"));
    if (!Confirm(window(), tr("Custom Show"), tr("Another list is to be shown. Replace your custom show?"),
            tr("Images in the list: %1").arg(entries.size()), tr("&Replace")))
        return false;
    ForgetStored();
    return true;
}

void TCustomShowPage::ForgetStored()
{
    const auto lock = LockShows();
    if (HoldsEntries(CustomShowList, fStored)) // another program may have left its own list there
        QFile::remove(StoredFile());
    ForgetCustomShow(std::exchange(fStored, {}));
}

bool TCustomShowPage::HasUnsavedWork() const
{
    const auto* editor = window()->findChild<TCustomShowEditor*>();
    return fMarked > 0 || (editor && editor->isVisible() && editor->IsEdited());
}

bool TCustomShowPage::MayForgetMarked(const QString& question, const QString& verb)
{
    return fMarked == 0
        || Confirm(window(), tr("Custom Show"), question, tr("Marked and not saved: %1").arg(fMarked), verb);
}

void TCustomShowPage::Store()
{
    const auto lock = LockShows();
    const bool isOthers = !HoldsEntries(CustomShowList, fStored); // another program may have left its own list there
    ForgetCustomShow(fStored);
    if (isOthers)
        PutCustomShowAside();
    WriteUnicodePathList(StoredFile(), Entries());
    fStored = Entries();
    ForgetCustomShow(fStored);
    fMarked = 0;
}

void TCustomShowPage::FollowFiles(const TFileMoves& moves)
{
    fEntryList->Rewrite(FollowedShow(Entries(), moves));
    fStored = FollowedShow(fStored, moves);
    fStored.removeAll(QString());
    RunGuarded(window(), tr("Custom Show"), [&] { fKeeper.Follow(moves); });
}

// Neither applies nor stores the list.
void TCustomShowPage::MarkImage1Click()
{
    fEntryList->Append({ CustomShowLine(fShow.SelectedPath(), fOptions.ShowSettings()) });
    fEntryList->scrollToBottom();
    ++fMarked;
    ShowNote(*window(), tr("Marked: %1").arg(fShow.SelectedPath().section('/', -1)));
}

// Unless `fromStart`, "Start from Last Image" keeps the position.
void TCustomShowPage::Apply(bool fromStart)
{
    if (!HasEntries())
        return ClearCustomShow1Click();
    const TListPlace shown = fShow.Place(), last = shown.Index >= 0 ? shown : fOptions.LastPlace();
    fFolders.Leave();
    fShow.SetPictures(Entries(), ssCustomShow, fOptions.StartfromLastImage && !fromStart ? last : TListPlace());
    fShow.ShowNextImage();
}

// After the user has changed the list.
void TCustomShowPage::Adopt(bool fromStart)
{
    if (!HasEntries())
        return ClearCustomShow1Click();
    PreferOwnSettings();
    Apply(fromStart);
    Store();
}

// Of the images, where the list has any.
void TCustomShowPage::PreferOwnSettings()
{
    if (HaveSettings(Entries()))
        fOptions.ChooseCustomStyle();
    else
        fOptions.BringStyleBack();
}

void TCustomShowPage::LoadCustomShow1Click()
{
    fShow.Stop();
    const QStringList entries = LoadListFile(*window(), tr("Load Custom Show"), CustomShowFilter);
    if (!entries.isEmpty()) {
        if (!HasEntries())
            fSaved = entries;
        fEntryList->Append(entries);
        Adopt(false);
    } else if (HasEntries()) {
        Store();
    }
}

// Another program may hand over a list meanwhile. Whoever keeps that one goes on with the edited list, and can save it.
void TCustomShowPage::ListEditor1Click()
{
    fShow.Stop();
    fReplaced = false;
    const QStringList folders = fFolders.FolderPaths();
    TCustomShowEditor& editor = GetCustomShowEditor(*window());
    const QString addFrom = folders.size() == 1 ? folders[0] : QDir::homePath();
    bool applies = editor.Edit(Entries(), addFrom);
    while (applies && fReplaced
        && !Confirm(window(), tr("Custom Show"),
            tr("Another program has handed over a list meanwhile. Replace it with the edited one?"), {},
            tr("&Replace")))
        applies = editor.Edit({}, addFrom);
    if (applies) {
        fEntryList->SetEntries(editor.Entries());
        Adopt(true);
    }
}

void TCustomShowPage::ClearCustomShow1Click()
{
    fEntryList->SetEntries({});
    fMarked = 0;
    ForgetStored();
    if (fFolders.Folders().isEmpty())
        fShow.SetPictures({}, ssFolders);
    else
        fFolders.List();
}

bool TCustomShowPage::eventFilter(QObject*, QEvent* event)
{
    const bool pressed = event->type() == QEvent::KeyPress;
    if (!pressed && event->type() != QEvent::ShortcutOverride)
        return false;
    const bool deletes = static_cast<QKeyEvent*>(event)->key() == Qt::Key_Delete;
    if (deletes)
        event->accept();
    if (!pressed)
        return deletes;
    fShow.Stop();
    if (deletes && !static_cast<QKeyEvent*>(event)->isAutoRepeat() && fEntryList->SelectionCount() > 0) {
        fEntryList->DeleteSelected();
        RunGuarded(window(), tr("Custom Show"), [this] { Adopt(true); });
    }
    return deletes;
}
