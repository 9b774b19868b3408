#include "search/main/SearchFilesForm.h"

#include "controls/commands/Messages.h"
#include "controls/commands/Occasion.h"
#include "controls/commands/StatusPanel.h"
#include "platform/IniStore.h"
#include "platform/SettingsFolders.h"
#include "platform/Volumes.h"
#include "search/commands/ResultCommands.h"
#include "search/criteria/Pages.h"
#include "search/criteria/TypedBox.h"
#include "search/options/Options.h"
#include "search/results/PreviewPanel.h"
#include "search/results/ResultList.h"
#include "suite/about/AboutBox.h"
#include "suite/options/OptionsWindow.h"
#include "suite/settings/ColumnStates.h"
#include "suite/settings/FormStorage.h"

#include <QComboBox>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMenuBar>
#include <QProgressBar>
#include <QPushButton>
#include <QSplitter>
#include <QStatusBar>
#include <QTabWidget>
#include <QToolBar>
#include <QVBoxLayout>

namespace {

constexpr int LeastPaneWidth = 200;
const QString PlacementSection = QStringLiteral("Search Options\\Placement");
const QString ColumnSection = QStringLiteral("Column State");

QString TitleOf(int page)
{
    const char* const titles[] = { "Name, Location && Filters", "Date, Size && Attributes", "EXIF, IPTC, XMP && Other",
        "Options" };
    return TSearchFilesForm::tr(titles[page]);
}

// Lives only as long as the program runs.
QString ColumnStatesFile()
{
    return SettingsFile("SearchColumnStates.ini");
}

// Not through a store: that waits until the disk has it, for which a busy disk takes long.
void WriteColumnStates(const TFileList& list)
{
    QString text = u'[' + ColumnSection + "]\r\n";
    for (const TColumnState& column : list.ColumnStates())
        text += QStringLiteral("%1=\"%2\"\r\n").arg(column.Index).arg(ColumnStateText(column));
    QFile file(ColumnStatesFile());
    file.remove();
    if (file.open(QIODevice::WriteOnly))
        file.write(text.toUtf8());
}

} // namespace

TSearchFilesForm::TSearchFilesForm()
    : fCommands(*this)
    , fSearchResult(new TResultList)
    , fPreviewPanel(new TPreviewPanel(fCommands, *fSearchResult))
    , fSearch(fSearchResult->Results())
{
    setObjectName("SearchFilesForm");
    MakeMenus();
    setCentralWidget(new QWidget);
    auto* layout = new QVBoxLayout(centralWidget());
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(MakeTopPanel());
    layout->addWidget(MakeResultPanel(), 1);
    TStatusPanel* status = AddStatusPanel(*statusBar(), LeastPaneWidth, 1);
    status->setObjectName("StatusBar");

    connect(&fSearch, &TSearchRun::Begun, this, &TSearchFilesForm::HandleSearchBegin);
    connect(&fSearch, &TSearchRun::Status, status, [status](const QString& text) { status->SetText(text); });
    connect(&fSearch, &TSearchRun::Finished, this, &TSearchFilesForm::HandleSearchFinish);
    connect(&fSearch, &TSearchRun::Failed, this, [this](const QString& reason) {
        ShowWarning(this, tr("Find"), tr("The search could not be completed."), reason);
    });
    connect(fSearchResult, &TFileList::ItemSelectionChanged, &fCommands, &TCommands::Update);
    connect(&fSearchResult->Results(), &TResultModel::rowsInserted, &fCommands, &TCommands::UpdateSoon);
    ShowSearching();
    fSearchResult->setContextMenuPolicy(Qt::NoContextMenu);
    resize(984, 674);
    RestoreForm(*this, SearchIni(), PlacementSection);
}

TSearchFilesForm::~TSearchFilesForm() = default;

// ---- Layout

void TSearchFilesForm::MakeMenus()
{
    AddResultCommands(fCommands, *fSearchResult, [this] { return !Busy(); });
    AddHelpMenu(fCommands);
    fCommands.Add({ "Exit1", tr("E&xit"), "application-exit", { Qt::ALT | Qt::Key_F4 }, [this] { close(); } });
    fCommands.AddMenu({ "File1", tr("&File"), "", { "OpenWith1", "", "Exit1" } });
    fCommands.AddMenu({ "Tools1", tr("&Tools"), "",
        { "Carrowby1", "Editor1", "PanoptraViewer1", "", "Kestrane1", "", "RatingColorLabels1" } });
    fCommands.Fill(*menuBar(), { "File1", "Tools1", "Help1" });
    fCommands.SetPopupMenu(*fSearchResult, "PopupMenuForSearchResult");
}

QWidget* TSearchFilesForm::MakeTopPanel()
{
    TSearchOptions& options = Options();
    fPageControl = new QTabWidget;
    fPageControl->setObjectName("PageControl");
    fRulePanel = MakeRulePage(options.Rules);
    for (QWidget* page :
        { MakeNamePage(options.Names), MakeDateSizePage(options.DateSize), fRulePanel, MakeOptionsPage(options) })
        fPageControl->addTab(MakeScrollable(page), TitleOf(fPageControl->count()));
    for (TOptionGroup* page : std::initializer_list<TOptionGroup*> { &options.DateSize, &options.Rules })
        page->Watch(fPageControl, [this] { ShowRestrictingPages(); });

    fButton_Find = MakeButton("Button_Find", tr("Fin&d"), [this] { Button_FindClick(); });
    fButton_Find->setDefault(true);
    fButton_Stop = MakeButton("Button_Stop", tr("&Stop"), [this] { fSearch.Stop(); });
    QPushButton* reset = MakeButton("Button_Reset", tr("&Reset"), [this] { Button_ResetClick(); });
    reset->setToolTip(tr("Reset Current Tab Search Options"));
    fActivityIndicator = new QProgressBar;
    fActivityIndicator->setRange(0, 0);
    fActivityIndicator->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);

    auto* panel = new QWidget;
    auto* layout = new QHBoxLayout(panel);
    layout->setContentsMargins(6, 6, 6, 3);
    layout->addWidget(fPageControl, 1);
    auto* buttons = new QVBoxLayout;
    layout->addLayout(buttons);
    buttons->addSpacing(fPageControl->tabBar()->sizeHint().height());
    buttons->addWidget(fButton_Find);
    buttons->addWidget(fButton_Stop);
    buttons->addWidget(fActivityIndicator);
    buttons->addStretch();
    buttons->addWidget(reset);
    return panel;
}

QWidget* TSearchFilesForm::MakeResultPanel()
{
    QToolBar* bar = MakeToolBar("MiddleToolBar", tr("Search Results"));
    bar->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    fCommands.Fill(*bar, { "SelectPopupMenu1", "SaveFavoritesButton", "", "Carrowby1", "Editor1" });
    auto* left = new QWidget;
    auto* layout = new QVBoxLayout(left);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(bar);
    layout->addWidget(fSearchResult, 1);

    fSplitter = new QSplitter;
    fSplitter->setChildrenCollapsible(false);
    for (QWidget* pane : { left, static_cast<QWidget*>(fPreviewPanel) }) {
        pane->setMinimumWidth(LeastPaneWidth);
        fSplitter->addWidget(pane);
    }
    fSplitter->setStretchFactor(0, 1);
    fSplitter->setSizes({ LeastPaneWidth, std::max<int>(LeastPaneWidth, Options().PreviewWidth) });
    return fSplitter;
}

// ---- Beginning and end

void TSearchFilesForm::Start(const QStringList& arguments)
{
    TakeLocation(arguments);
    show();
    BeginTyping();
}

void TSearchFilesForm::OpenAgain(const QStringList& arguments)
{
    TakeLocation(arguments);
    TProgramForm::OpenAgain(arguments);
    if (!arguments.isEmpty())
        BeginTyping();
}

// The next search takes the place of the last one's text.
void TSearchFilesForm::BeginTyping()
{
    auto* name = findChild<QComboBox*>(Options().Names.Filename.Name);
    name->setFocus();
    name->lineEdit()->selectAll();
}

void TSearchFilesForm::TakeLocation(const QStringList& arguments)
{
    if (arguments.size() != 1)
        return;
    Options().Names.Location = IsFolderThere(arguments[0]) ? LocationOfFolder(arguments[0]) : arguments[0];
    fPageControl->setCurrentIndex(0);
}

bool TSearchFilesForm::FormCloseQuery()
{
    if (!TProgramForm::FormCloseQuery())
        return false;
    fSearch.Stop();
    return true;
}

void TSearchFilesForm::SaveSettings()
{
    if (isVisible()) {
        Options().PreviewWidth = fPreviewPanel->width();
        SaveForm(*this, SearchIni(), PlacementSection);
    }
    Options().WriteToAppStorage(SearchIni());
    QFile::remove(ColumnStatesFile());
}

// ---- Searching

void TSearchFilesForm::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_Escape)
        fButton_Stop->click();
    else if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter)
        TProgramForm::keyPressEvent(event);
    else if (auto* button = qobject_cast<QPushButton*>(focusWidget()))
        button->click();
    else if (!fSplitter->isAncestorOf(focusWidget()))
        fButton_Find->click();
}

void TSearchFilesForm::Button_FindClick()
{
    for (TTypedBox* box : findChildren<TTypedBox*>())
        if (const QString problem = box->Problem(); box->isEnabled() && !problem.isEmpty()) {
            for (int page = 0; page < fPageControl->count(); ++page)
                if (fPageControl->widget(page)->isAncestorOf(box))
                    fPageControl->setCurrentIndex(page);
            box->setFocus();
            ShowWarning(this, tr("Find"), problem, box->text());
            return;
        }
    const auto title = [](int page) { return TitleOf(page).replace("&&", "&"); };
    TSearchRequest request = SearchRequestOf(Options());
    const QList<int> restricting = request.RestrictingPages();
    if (!restricting.isEmpty() && !restricting.contains(2))
        request.Advice +=
            tr("A rule on the page \"%1\" finds keywords, captions and the day of a photo.").arg(title(2));
    for (const int page : restricting)
        if (page != fPageControl->currentIndex())
            request.Remarks += tr("The page \"%1\" restricts the search too.").arg(title(page));
    fCommandsWhenAsked = TOccasion::CommandsSoFar();
    fSearch.Find(request);
}

// Their values stay from one time to the next, and the page may be hidden behind another.
void TSearchFilesForm::ShowRestrictingPages()
{
    const QList<int> restricting = SearchRequestOf(Options()).RestrictingPages();
    for (const int page : { 1, 2 })
        fPageControl->setTabText(
            page, restricting.contains(page) ? tr("%1 (in use)").arg(TitleOf(page)) : TitleOf(page));
}

void TSearchFilesForm::Button_ResetClick()
{
    TOptionGroup* const pages[] = { &Options().Names, &Options().DateSize, &Options().Rules, nullptr };
    if (TOptionGroup* page = pages[fPageControl->currentIndex()])
        page->Reset();
}

void TSearchFilesForm::ShowSearching()
{
    const bool busy = Busy();
    fButton_Stop->setEnabled(busy);
    fButton_Find->setEnabled(!busy);
    fActivityIndicator->setVisible(busy);
    fRulePanel->setEnabled(!busy);
    fSearchResult->Header()->setEnabled(!busy);
    fSearchResult->setContextMenuPolicy(busy ? Qt::NoContextMenu : Qt::CustomContextMenu);
    fSearchResult->viewport()->update(); // an empty list says why
    fCommands.Update();
}

void TSearchFilesForm::HandleSearchBegin()
{
    WriteColumnStates(*fSearchResult);
    disconnect(&fSearchResult->Results(), &TResultModel::Sorted, this, nullptr);
    fPreviewPanel->Blank();
    ShowSearching();
}

void TSearchFilesForm::HandleSearchFinish()
{
    LoadColumnStates(*fSearchResult, TIniStore::ForFile(ColumnStatesFile()), ColumnSection);
    const bool stopHadFocus = fButton_Stop->hasFocus();
    ShowSearching();
    if (stopHadFocus)
        fButton_Find->setFocus();
    if (fSearchResult->Count() == 0 || fSearchResult->SelectedCount() > 0)
        return;
    if (!HasTypedOn())
        fSearchResult->setFocus();
    if (fSearchResult->Results().Sorting()) // another one will be the first
        connect(&fSearchResult->Results(), &TResultModel::Sorted, this, &TSearchFilesForm::SelectFirstResult,
            Qt::SingleShotConnection);
    else
        SelectFirstResult();
}

// The next key is meant for that field; in the list it could delete a photo.
bool TSearchFilesForm::HasTypedOn() const
{
    return TOccasion::CommandsSoFar() != fCommandsWhenAsked && focusWidget()
        && focusWidget()->testAttribute(Qt::WA_InputMethodEnabled);
}

void TSearchFilesForm::SelectFirstResult()
{
    if (Busy() || fSearchResult->SelectedCount() > 0)
        return;
    fSearchResult->SelectFirst();
    fPreviewPanel->Blank();
}
