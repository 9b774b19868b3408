#include "carrowby/custom/CustomShowPage.h"

#include "carrowby/custom/CustomShowEditor.h"
#include "controls/commands/Messages.h"
#include "controls/widgets/EntryList.h"
#include "platform/SettingsFolders.h"
#include "suite/launch/PathList.h"

#include <QBoxLayout>
#include <QDir>
#include <QKeyEvent>
#include <QToolBar>

TCustomShowPage::TCustomShowPage(TCommands& commands, TCustomShowHost host)
    : fHost(std::move(host))
    , fCustomShowListBox1(new TEntryList(tr("Mark images during a show, or load or edit a list under \"More\".")))
{
    fCustomShowListBox1->setObjectName("CustomShowListBox1");
    fCustomShowListBox1->setSelectionMode(QAbstractItemView::SingleSelection);
    fCustomShowListBox1->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Ignored); // the other pages give the height
    fCustomShowListBox1->installEventFilter(this);
    connect(fCustomShowListBox1, &TEntryList::Changed, &commands, &TCommands::UpdateSoon);
    AddCommands(commands);
    MakeLayout(commands);
}

void TCustomShowPage::AddCommands(TCommands& commands)
{
    const TCondition stopped = [this] { return !fHost.Running(); };
    const TCondition usable = [this] { return HasEntries() && !fHost.Running(); };
    commands.Add({
        { "CreateCustomButton1", tr("&Apply"), "dialog-ok-apply", {}, [this] { Apply(false); },
            [this] { return !fHost.Applied(); }, {}, usable, tr("Enable Custom Show and Create List") },
        { "LoadCustomShow1", tr("Load Custom Show"), "document-open", {}, [this] { LoadCustomShow1Click(); }, stopped },
        { "SaveCustomShow1", tr("Save Custom Show"), "document-save", {},
            [this] { SaveListFile(*window(), tr("Save Custom Show"), Entries(), CustomShowFilter); }, usable },
        { "ListEditor1", tr("Custom Show List Editor"), "document-edit", {}, [this] { ListEditor1Click(); } },
        { "ClearCustomShow1", tr("Clear Custom Show"), "edit-clear-list", {}, [this] { ClearCustomShow1Click(); },
            usable },
    });
    commands.AddMenu({ "CustomShowMenu1", tr("More"), "application-menu",
        { "LoadCustomShow1", "SaveCustomShow1", "", "ListEditor1", "", "ClearCustomShow1" }, Always, {},
        tr("Custom Show Menu") });
    commands.SetPopupMenu(*fCustomShowListBox1, "CustomShowMenu1");
}

void TCustomShowPage::MakeLayout(TCommands& commands)
{
    QToolBar* bar = MakeToolBar("CustomShowToolBar");
    bar->setOrientation(Qt::Vertical);
    bar->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    commands.Fill(*bar, { "CustomShowMenu1", "CreateCustomButton1" });
    auto* layout = new QHBoxLayout(this);
    layout->addWidget(fCustomShowListBox1, 1);
    layout->addWidget(bar);
}

QStringList TCustomShowPage::Entries() const
{
    return fCustomShowListBox1->Entries();
}

bool TCustomShowPage::HasEntries() const
{
    return fCustomShowListBox1->Count() > 0;
}

QString TCustomShowPage::StoredFile()
{
    return SettingsFile(CustomShowList);
}

void TCustomShowPage::ApplyStored()
{
    fCustomShowListBox1->SetEntries(ReadListFile(StoredFile()));
    Apply(false);
}

void TCustomShowPage::ApplyListFile(const QString& path)
{
    fCustomShowListBox1->SetEntries(ReadListFile(path));
    Adopt(true);
}

void TCustomShowPage::MarkImage(const QString& path, const TShowSettings& settings)
{
    if (!ListablePaths(window(), tr("Mark Image"), { path }).isEmpty())
        fCustomShowListBox1->Append({ CustomShowLine(path, settings) });
}

void TCustomShowPage::Apply(bool fromStart)
{
    if (HasEntries())
        fHost.Apply(Entries(), fromStart);
    else
        fHost.ReturnToFolders();
}

// After the user has changed the list.
void TCustomShowPage::Adopt(bool fromStart)
{
    if (!HasEntries())
        return ClearCustomShow1Click();
    fHost.UseOwnSettings();
    Apply(fromStart);
    WriteUnicodePathList(StoredFile(), Entries());
}

void TCustomShowPage::LoadCustomShow1Click()
{
    fHost.StopShow();
    const QStringList entries = LoadListFile(*window(), tr("Load Custom Show"), CustomShowFilter);
    if (!entries.isEmpty()) {
        fCustomShowListBox1->Append(entries);
        Adopt(false);
    } else if (HasEntries()) {
        fHost.UseOwnSettings();
        WriteUnicodePathList(StoredFile(), Entries());
    }
}

void TCustomShowPage::ListEditor1Click()
{
    fHost.StopShow();
    const QString folders = fHost.Folders();
    TCustomShowEditor& editor = GetCustomShowEditor(*window());
    if (editor.Edit(Entries(), folders.isEmpty() || folders.contains(u';') ? QDir::homePath() : folders)) {
        fCustomShowListBox1->SetEntries(editor.Entries());
        Adopt(true);
    }
}

void TCustomShowPage::ClearCustomShow1Click()
{
    fCustomShowListBox1->SetEntries({});
    QFile::remove(StoredFile());
    fHost.ReturnToFolders();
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
    fHost.StopShow();
    if (deletes && fCustomShowListBox1->SelectionCount() > 0) {
        fCustomShowListBox1->DeleteSelected();
        RunGuarded(window(), tr("Custom Show"), [this] { Adopt(true); });
    }
    return deletes;
}
