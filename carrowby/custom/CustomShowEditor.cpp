#include "carrowby/custom/CustomShowEditor.h"

#include "carrowby/custom/ShowSettingsBox.h"
#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "suite/application/OwnedWindow.h"
#include "suite/favorites/ImageList.h"
#include "suite/launch/Help.h"
#include "suite/launch/ListFiles.h"

#include <QBoxLayout>
#include <QFileInfo>
#include <QMessageBox>
#include <QToolBar>

TCustomShowEditor::TCustomShowEditor(QWidget* parent)
    : QDialog(parent)
    , fCommands(*this)
    , fList(new TImageList(fCommands, tr("Add pictures to the list, or drop them here.")))
    , fSettings(new TShowSettingsBox)
{
    setObjectName("CustomShowEditor");
    fList->setObjectName("CustomShowEditorListBox1");
    setAcceptDrops(true);
    AddCommands();
    MakeLayout();
    connect(fList, &TEntryList::Changed, this, &TCustomShowEditor::ListChanged);
    connect(fList, &TEntryList::Clicked, this, [this] {
        if (const std::optional<TShowSettings> settings = CustomShowSettings(ChosenEntry()))
            fSettings->SetSettings(*settings);
    });
    connect(fSettings, &TShowSettingsBox::Entered, this, [this] {
        if (fList->SelectionCount() == 1)
            ChangeButtonClick();
    });
    ListChanged();
}

void TCustomShowEditor::AddCommands()
{
    const TCondition filled = [this] { return fList->Count() > 0; };
    const auto load = [this] { fList->Append(LoadListFile(*this, tr("Load Custom Show"), CustomShowFilter)); };
    const auto save = [this] {
        if (SaveListFile(*this, tr("Save Custom Show"), Entries(), CustomShowFilter))
            fKept = Entries();
    };
    AddHelpCommand(fCommands);
    fCommands.Add({
        { "LoadCustomShow1", tr("Load Custom Show"), "document-open", {}, load, Always, {}, {}, tr("Load VFL-File") },
        { "SaveCustomShow1", tr("Save Custom Show"), "document-save", {}, save, filled, {}, {}, tr("Save VFL-File") },
        { "ChangeButton", tr("&Change"), "document-edit", {}, [this] { ChangeButtonClick(); },
            [this] { return fList->SelectionCount() <= 1; }, {}, {}, tr("Append Image Setting Options") },
        { "UndoButton", tr("Undo"), "edit-undo", {}, [this] { ReplaceChosen(fList->SelectedPath()); },
            [this] { return fList->SelectionCount() == 1 && ChosenEntry().contains(u'|'); }, {}, {},
            tr("Undo Appended Image Setting Options") },
        { "ApplyButton1", tr("A&pply"), "dialog-ok-apply", {}, [this] { accept(); }, Always, {}, {},
            tr("Apply Edited List Back to the Custom Show and Close the Window") },
        { "RemoveDuplicates1", tr("Remove Duplicates and Sort"), "view-sort-ascending", {},
            [this] { RemoveDuplicates1Click(); }, filled },
        { "RemoveNonExistentImages1", tr("Remove NonExistent Images"), "edit-clear", {},
            [this] { RemoveNonExistentImages1Click(); }, filled },
        { "Close1", tr("Clos&e"), "window-close", {}, [this] { reject(); } },
    });
    fCommands.AddMenu({ "PopupMenu1", {}, "",
        { "RemoveDuplicates1", "RemoveNonExistentImages1", "", "LoadCustomShow1", "SaveCustomShow1", "", "Close1" } });
    fCommands.SetPopupMenu(*fList, "PopupMenu1");
}

void TCustomShowEditor::MakeLayout()
{
    const auto makeBar = [this](const char* name, const QString& title, const TCommandNames& commands) {
        QToolBar* bar = MakeToolBar(name, title);
        bar->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
        fCommands.Fill(*bar, commands);
        return bar;
    };
    QToolBar* upper = makeBar("UpperToolBar", tr("List"),
        { "LoadCustomShow1", "SaveCustomShow1", "", "AddToList1", "", "MoveUp1", "MoveDown1" });
    for (const char* arrow : { "MoveUp1", "MoveDown1" })
        fCommands[arrow].setPriority(QAction::LowPriority);
    auto* lower = new QHBoxLayout;
    lower->addWidget(makeBar("LowerToolBar", tr("Selected Images"),
                         { "ChangeButton", "UndoButton", "", "ClearAll1", "ClearSelection1" }),
        1);
    lower->addWidget(makeBar("ApplyToolBar", tr("Apply"), { "ApplyButton1" }));

    auto* layout = new QVBoxLayout(this);
    layout->addWidget(upper);
    layout->addWidget(fList, 1);
    layout->addWidget(fSettings);
    layout->addLayout(lower);
    resize(760, 520);
}

bool TCustomShowEditor::Edit(const QStringList& entries, const QString& addFromFolder)
{
    if (!entries.isEmpty())
        fList->SetEntries(fKept = entries);
    fList->SetAddFolder(addFromFolder);
    fCommands.Update();
    return WaitForAnswer(*this) == Accepted;
}

QStringList TCustomShowEditor::Entries() const
{
    return fList->Entries();
}

void TCustomShowEditor::reject()
{
    const TAskingClose asking;
    if (IsEdited()
        && !Confirm(this, tr("Custom Show List Editor"), tr("Close without applying the changes to the custom show?"),
            {}, tr("C&lose")))
        return;
    fKept = Entries(); // without a show they stay here, and are asked about once
    QDialog::reject();
}

void TCustomShowEditor::dragEnterEvent(QDragEnterEvent* event)
{
    TImageList::AcceptFiles(*event);
}

void TCustomShowEditor::dropEvent(QDropEvent* event)
{
    fList->AddDropped(*event);
}

QString TCustomShowEditor::ChosenEntry() const
{
    return Entries().value(fList->ChosenRow());
}

void TCustomShowEditor::ReplaceChosen(const QString& entry)
{
    QAbstractItemModel* model = fList->model();
    model->setData(model->index(fList->ChosenRow(), 0), entry);
    fList->setFocus();
    fCommands.Update();
}

void TCustomShowEditor::ListChanged()
{
    const QString position = QStringLiteral(" - %1 / %2").arg(fList->currentIndex().row() + 1).arg(fList->Count());
    setWindowTitle(tr("Custom Show List Editor") + (fList->Count() > 0 ? position : QString()));
}

void TCustomShowEditor::ChangeButtonClick()
{
    if (fList->SelectionCount() == 0)
        ShowInformation(this, tr("Change"), tr("Please select image from the list"));
    else
        ReplaceChosen(CustomShowLine(fList->SelectedPath(), fSettings->Settings()));
}

// Names that differ only in case may be two files here; they count as one unless both exist.
void TCustomShowEditor::RemoveDuplicates1Click()
{
    fList->SetEntries(SortedWithoutDuplicates(Entries()));
}

void TCustomShowEditor::RemoveNonExistentImages1Click()
{
    fList->SelectMissing();
    const QStringList names = fList->SelectedPaths();
    if (names.isEmpty())
        return;
    QMessageBox box(
        QMessageBox::Warning, tr("Remove NonExistent Images"), {}, QMessageBox::Yes | QMessageBox::No, this);
    SetMessageTexts(box, tr("Are you sure you want to remove these items?"), names);
    box.setDefaultButton(QMessageBox::No);
    if (WaitForAnswer(box) == QMessageBox::Yes)
        fList->DeleteSelected();
}

TCustomShowEditor& GetCustomShowEditor(QWidget& window)
{
    return OwnedWindow<TCustomShowEditor>(window);
}
