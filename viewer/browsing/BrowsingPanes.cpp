#include "viewer/browsing/BrowsingPanes.h"

#include "controls/commands/Commands.h"
#include "controls/commands/Messages.h"
#include "controls/files/browser/AddressBox.h"
#include "controls/files/tree/FolderTree.h"
#include "controls/widgets/ToolWindow.h"
#include "viewer/options/Options.h"

#include <QApplication>
#include <QMenuBar>
#include <QScreen>
#include <QTabWidget>
#include <QToolBar>
#include <QVBoxLayout>

namespace {

constexpr int LeastLeftWidth = 280;
enum { tabPreview, tabThumbview };

QWidget* MakePanel(const char* name, std::initializer_list<QWidget*> fromTheTop)
{
    auto* panel = new QWidget;
    panel->setObjectName(name);
    auto* layout = new QVBoxLayout(panel);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    for (QWidget* widget : fromTheTop)
        layout->addWidget(widget, qobject_cast<QToolBar*>(widget) ? 0 : 1);
    return panel;
}

} // namespace

TBrowsingPanes::TBrowsingPanes()
    : fTree(new TFolderTree)
    , fDetails(new TDetailsList)
    , fThumbnails(new TThumbnailList)
    , fAddress(new TAddressBox)
    , fTreeBar(MakeToolBar("ToolBar1", tr("Files")))
    , fThumbnailBar(MakeToolBar("ToolBar2", tr("Thumbview")))
    , fDetailsBar(MakeToolBar("ToolBar3", tr("Programs")))
    , fTabs(new QTabWidget)
{
    MakeLayout();
    Follow(*fDetails);
    Follow(*fThumbnails);
    fTree->SetBrowser(&fBrowser);
    fAddress->SetBrowser(&fBrowser);
    WatchOptions();

    connect(&fBrowser.Files(), &TFileListModel::EnumFinished, this, &TBrowsingPanes::SelectionChanged);
    connect(&fBrowser.Files(), &TFileListModel::EnumFinished, this, &TBrowsingPanes::AutoFitFileListColumns);
    connect(fAddress, &TAddressBox::PathEntered, this, &TBrowsingPanes::FocusFiles);
    connect(&fBrowser, &TFolderBrowser::BrowseFailed, this, [this](const QString&, const QString& message) {
        const auto tell = [this, message] { ShowWarning(this, tr("Open"), message); };
        QMetaObject::invokeMethod(this, tell, Qt::QueuedConnection);
    });
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* now) {
        // Who has selected a page in the frame strip means no file, also where that floats
        const bool isHere = now && (now->window() == window() || qobject_cast<TToolWindow*>(now->window()));
        if (isHere && !qobject_cast<QMenuBar*>(now))
            fFocused = now;
    });
}

TBrowsingPanes::~TBrowsingPanes()
{
    qApp->disconnect(this);
}

void TBrowsingPanes::MakeLayout()
{
    setObjectName("FormMiddleSplitter");
    fTree->setObjectName("VirtualExplorerTreeview1");
    fDetails->setObjectName("VirtualExplorerListview1");
    fThumbnails->setObjectName("VirtualExplorerEasyListview1");
    fAddress->setObjectName("VirtualExplorerCombobox1");

    auto* lists = new QSplitter(Qt::Vertical);
    lists->setObjectName("FormLeftMiddleSplitter");
    lists->addWidget(fTree);
    lists->addWidget(fDetails);
    lists->setStretchFactor(1, 1); // else the files move under the mouse when the window makes room for its lower edge
    lists->setSizes({ screen()->availableSize().height() / 4, 400 });
    lists->setChildrenCollapsible(false);
    fLeft = MakePanel("Panel2", { fTreeBar, lists, fDetailsBar });
    fLeft->setMinimumWidth(LeastLeftWidth);

    fTabs->setObjectName("TabControl1");
    fTabs->setTabPosition(QTabWidget::South);
    fTabs->setDocumentMode(true);
    fTabs->setFocusPolicy(Qt::NoFocus);
    fTabs->setMinimumWidth(LeastLeftWidth);
    fTabs->addTab(MakePanel("Panel4", { fThumbnailBar, fThumbnails }), tr("Thumbview"));

    addWidget(fLeft);
    addWidget(fTabs);
    setChildrenCollapsible(false);
    connect(this, &QSplitter::splitterMoved, this, [this] { fTabWidth = fTabs->width(); });
}

void TBrowsingPanes::SetPreview(QWidget& page)
{
    fTabs->insertTab(tabPreview, &page, tr("Preview"));
    fTabs->setCurrentIndex(tabPreview);
    connect(fTabs, &QTabWidget::currentChanged, this, &TBrowsingPanes::TabChange);
}

void TBrowsingPanes::Follow(TFileList& list)
{
    list.SetBrowser(&fBrowser);
    connect(&list, &TFileList::ItemDblClick, this, &TBrowsingPanes::Opened);
    connect(&list, &TFileList::Edited, this, &TBrowsingPanes::SelectionChanged);
    connect(&list, &TFileList::ItemEnter, this, &TBrowsingPanes::Opened);
    connect(&list, &TFileList::ItemSelectionChanged, this, [this, &list] {
        if (&list == &ActiveList())
            Q_EMIT SelectionChanged();
    });
}

// ---- Tabs

QList<TFile> TBrowsingPanes::SelectedFiles() const
{
    QList<TFile> files = ActiveList().SelectedFiles();
    if (SelectedCount() < files.size())
        files.removeIf([](const TFile& file) { return file.Id.IsFolder; });
    return files;
}

bool TBrowsingPanes::OnThumbview() const
{
    return fTabs->currentIndex() == tabThumbview;
}

void TBrowsingPanes::SetThumbview(bool thumbview)
{
    fTabs->setCurrentIndex(thumbview ? tabThumbview : tabPreview);
}

void TBrowsingPanes::GoTo(const QString& path)
{
    if (!ActiveList().SelectPath(path)) // it lies in another folder
        fBrowser.BrowseTo(path);
}

void TBrowsingPanes::TabChange()
{
    const bool thumbview = OnThumbview();
    fDetails->setVisible(!thumbview); // which ends the typing of a name
    TFileList& before = *(thumbview ? fDetails : fThumbnails);
    const QString selected = before.SelectedPath();
    const QStringList all = before.SelectedPaths();
    before.DeselectAll(); // nobody sees what is chosen there
    TFileList& list = ActiveList();
    list.DeselectAll();
    fBrowser.Files().CollapseAll();
    if (!selected.isEmpty())
        GoTo(selected);
    list.SelectAlso(all);
    QTimer::singleShot(0, this, [this, &list] { // what has just been shown has no height yet
        list.scrollTo(list.currentIndex(), QAbstractItemView::PositionAtCenter);
        if (!OnThumbview())
            fTree->ScrollToSelected();
    });
    FocusFiles();
    AutoFitFileListColumns();
    Q_EMIT SelectionChanged();
}

// ---- Widths

void TBrowsingPanes::SetExpanded(bool expanded)
{
    fExpanded = expanded;
    fLeft->setVisible(!expanded);
    ApplyTabWidth();
    FocusFiles();
}

void TBrowsingPanes::SetTabWidth(int width)
{
    fTabWidth = width;
    ApplyTabWidth();
}

void TBrowsingPanes::resizeEvent(QResizeEvent* event)
{
    QSplitter::resizeEvent(event);
    if (!Options().General.RememberPreviewThumbviewSize && !window()->isMaximized())
        fTabWidth = 0;
    ApplyTabWidth();
}

void TBrowsingPanes::ApplyTabWidth()
{
    const int all = width() - handleWidth();
    const int left = std::max(LeastLeftWidth, all - (fTabWidth > 0 ? fTabWidth : width() / 2));
    setSizes({ left, std::max(1, all - left) });
}

// ---- Focus and selection

bool TBrowsingPanes::TreeHasFocus() const
{
    return fFocused == fTree;
}

bool TBrowsingPanes::ListHasFocus() const
{
    return fFocused == &ActiveList();
}

bool TBrowsingPanes::ListIsMeant() const
{
    const bool onPreview = fFocused && fFocused == fTabs->widget(tabPreview)->focusProxy();
    return ListHasFocus() || fFocused == ActiveList().Header() || (onPreview && !fExpanded && PreviewIsOfFile());
}

void TBrowsingPanes::FocusFiles()
{
    (fExpanded && !OnThumbview() ? fTabs->widget(tabPreview) : &ActiveList())->setFocus();
}

void TBrowsingPanes::Step(int direction)
{
    const bool isNowhere = fDetails->SelectedCount() == 0 && fDetails->currentIndex().row() < 0;
    fDetails->SelectRow(isNowhere ? 0 : fDetails->Next(direction));
    FocusFiles();
}
