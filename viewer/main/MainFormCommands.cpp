// Panels, commands, menus and bars of the main window.
#include "viewer/main/MainForm.h"

#include "controls/files/browser/AddressBox.h"
#include "controls/files/tree/FolderTree.h"
#include "viewer/main/FileFilters.h"
#include "viewer/main/ListPresentation.h"
#include "viewer/main/Preview.h"
#include "viewer/options/Options.h"

#include <QActionGroup>
#include <QDesktopServices>
#include <QLabel>
#include <QLineEdit>
#include <QMenuBar>
#include <QSlider>
#include <QSplitter>
#include <QStatusBar>
#include <QTabWidget>
#include <QToolBar>
#include <QToolButton>
#include <QUrl>
#include <QVBoxLayout>

QAction* TMainForm1::AddCommand(const char* name, const QString& text, const char* icon,
    const QList<QKeySequence>& keys, const std::function<void()>& run)
{
    auto* command = new QAction(text, this);
    command->setObjectName(name);
    if (*icon)
        command->setIcon(QIcon::fromTheme(icon));
    command->setShortcuts(keys);
    connect(command, &QAction::triggered, this, run);
    addAction(command); // its keys work wherever it is shown
    fCommands[name] = command;
    return command;
}

QAction* TMainForm1::Command(const char* name) const
{
    return fCommands.value(name);
}

// Acts on the one of tree and lists that the user works in.
template <typename TAct> void TMainForm1::OnFocusedView(TAct act)
{
    if (fTree->hasFocus())
        act(*fTree);
    else if (TFileList& list = ActiveList(); list.hasFocus())
        act(list);
}

void TMainForm1::MakeCommands()
{
    const Qt::Modifier Ctrl = Qt::CTRL, Shift = Qt::SHIFT;
    AddCommand("Folder1", tr("Folder"), "folder-new", {}, [this] { ActiveList().CreateNewFolder(); });
    AddCommand("FullScreen1", tr("Full Screen"), "view-fullscreen", {}, [this] { OpenInFullView(); });
    AddCommand("ImageInfo1", tr("Image Info"), "documentinfo", { Ctrl | Shift | Qt::Key_I }, [this] {
        ImageInfo1Click();
    })->setCheckable(true);
    AddCommand("Exit1", tr("E&xit"), "application-exit", { Qt::ALT | Qt::Key_F4 }, [this] { close(); });

    AddCommand("Cut1", tr("Cut"), "edit-cut", { Ctrl | Qt::Key_X },
        [this] { OnFocusedView([](auto& view) { view.CutToClipboard(); }); });
    AddCommand("Copy1", tr("Copy"), "edit-copy", { Ctrl | Qt::Key_C },
        [this] { OnFocusedView([](auto& view) { view.CopyToClipboard(); }); });
    AddCommand("Paste1", tr("Paste"), "edit-paste", { Ctrl | Qt::Key_V },
        [this] { OnFocusedView([](auto& view) { view.PasteFromClipboard(); }); });
    AddCommand("Delete1", tr("Delete"), "edit-delete", { Qt::Key_Delete },
        [this] { OnFocusedView([](auto& view) { view.SelectedFilesDelete(); }); });
    AddCommand("Rename1", tr("Rename"), "edit-rename", { Qt::Key_F2 },
        [this] { OnFocusedView([](auto& view) { view.EditSelected(); }); });
    AddCommand(
        "SelectAll1", tr("Select All"), "edit-select-all", { Ctrl | Qt::Key_A }, [this] { ActiveList().SelectAll(); });
    AddCommand("DeselectAll1", tr("Deselect All"), "edit-select-none", { Ctrl | Shift | Qt::Key_D },
        [this] { ActiveList().DeselectAll(); });
    AddCommand("InvertSelection1", tr("Invert Selection"), "edit-select-invert", { Ctrl | Qt::Key_I },
        [this] { ActiveList().InvertSelection(); });

    AddCommand("Options1", tr("&Options"), "configure", {}, [this] { Options1Click(); });
    AddCommand("OpenFileExplorerHere1", tr("Open File Explorer Here"), "system-file-manager", {},
        [this] { QDesktopServices::openUrl(QUrl::fromLocalFile(fBrowser.Folder())); });
    QAction* expanded = AddCommand("ExpandedView1", tr("Expanded View"), "view-split-left-right",
        { Ctrl | Shift | Qt::Key_X }, [this] { SetExpandedView(!fExpanded); });
    expanded->setCheckable(true);
    AddCommand("ModeSwitch1", tr("Preview or Thumbview"), "", { Qt::Key_F12 }, [this] { ModeSwitch1Execute(); });
    AddCommand("ModeSwitch2", tr("Folders or Files"), "", { Qt::Key_F11 }, [this] { ModeSwitch2Execute(); });
    AddCommand("Refresh1", tr("Refresh"), "view-refresh", { Qt::Key_F5 }, [this] { Refresh(); });
    AddCommand("ReloadThumbnail1", tr("Reload"), "view-refresh", {}, [this] { fThumbnails->Rebuild(); });

    AddCommand("Back1", tr("Back"), "go-previous", { Qt::ALT | Qt::Key_Left }, [this] { fBrowser.History().Back(); });
    AddCommand(
        "Forward1", tr("Forward"), "go-next", { Qt::ALT | Qt::Key_Right }, [this] { fBrowser.History().Forward(); });
    AddCommand("UpFolder1", tr("Up"), "go-up", { Qt::ALT | Qt::Key_Up }, [this] { fBrowser.GoUp(); });

    // Keys that mice and keyboards have for this
    AddCommand("BrowserBackward", tr("Backward"), "", { Qt::Key_Back },
        [this] { OnThumbview() ? fBrowser.History().Back() : DisplayPreviousImage(); });
    AddCommand("BrowserForward", tr("Forward"), "", { Qt::Key_Forward },
        [this] { OnThumbview() ? fBrowser.History().Forward() : DisplayNextImage(); });

    AddCommand("PreviousImage1", tr("Previous Image"), "go-up-skip", {}, [this] { DisplayPreviousImage(); });
    AddCommand("NextImage1", tr("Next Image"), "go-down-skip", {}, [this] { DisplayNextImage(); });
    AddCommand("RotateCW1", tr("Rotate CW"), "object-rotate-right", { Ctrl | Qt::Key_Period },
        [this] { fPreview->RotateCW(); });
    AddCommand("RotateCCW1", tr("Rotate CCW"), "object-rotate-left", { Ctrl | Qt::Key_Comma },
        [this] { fPreview->RotateCCW(); });
    AddCommand("RotatebyEXIFOrientation1", tr("Rotate by EXIF Orientation"), "", { Ctrl | Shift | Qt::Key_N },
        [this] { fPreview->RotatebyEXIFOrientation(); });
    AddCommand("Fit1", tr("Fit"), "zoom-fit-best", {}, [this] { fPreview->Zoom().FitZoom(); });
    QAction* showFilter = AddCommand("ShowFilterButton", tr("Show Filter"), "view-filter", {}, [] {});
    showFilter->setCheckable(true);
}

void TMainForm1::MakePanels()
{
    fToolBar1 = new QToolBar;
    fToolBar1->setObjectName("ToolBar1");
    fTree->setObjectName("VirtualExplorerTreeview1");
    fDetails->setObjectName("VirtualExplorerListview1");
    fThumbnails->setObjectName("VirtualExplorerEasyListview1");
    fAddress->setObjectName("VirtualExplorerCombobox1");

    fLeftMiddleSplitter = new QSplitter(Qt::Vertical);
    fLeftMiddleSplitter->addWidget(fTree);
    fLeftMiddleSplitter->addWidget(fDetails);
    fLeftMiddleSplitter->setSizes({ 2000, 3000 });
    fLeftMiddleSplitter->setChildrenCollapsible(false);

    fLeft = new QWidget;
    fLeft->setObjectName("Panel2");
    auto* left = new QVBoxLayout(fLeft);
    left->setContentsMargins(0, 0, 0, 0);
    left->setSpacing(0);
    left->addWidget(fToolBar1);
    left->addWidget(fLeftMiddleSplitter, 1);

    auto* thumbview = new QWidget;
    thumbview->setObjectName("Panel4");
    fToolBar2 = new QToolBar;
    fToolBar2->setObjectName("ToolBar2");
    auto* right = new QVBoxLayout(thumbview);
    right->setContentsMargins(0, 0, 0, 0);
    right->setSpacing(0);
    right->addWidget(fToolBar2);
    right->addWidget(fThumbnails, 1);

    fTabControl1 = new QTabWidget;
    fTabControl1->setObjectName("TabControl1");
    fTabControl1->setTabPosition(QTabWidget::South);
    fTabControl1->setDocumentMode(true);
    fTabControl1->addTab(fPreview, tr("Preview"));
    fTabControl1->addTab(thumbview, tr("Thumbview"));
    connect(fTabControl1, &QTabWidget::currentChanged, this, &TMainForm1::TabControl1Change);

    fMiddleSplitter = new QSplitter;
    fMiddleSplitter->setObjectName("FormMiddleSplitter");
    fMiddleSplitter->addWidget(fLeft);
    fMiddleSplitter->addWidget(fTabControl1);
    fMiddleSplitter->setChildrenCollapsible(false);
    connect(fMiddleSplitter, &QSplitter::splitterMoved, this, [this] { fTabWidth = fTabControl1->width(); });

    fGroupBoxFilter = new QWidget;
    fGroupBoxFilter->setObjectName("GroupBoxFilter");
    fEditFilter = new QLineEdit;
    fEditFilter->setObjectName("EditFilter");
    fEditFilter->setClearButtonEnabled(true);
    connect(fEditFilter, &QLineEdit::returnPressed, this, &TMainForm1::EditFilterEntered);
    auto* label = new QLabel(tr("&Filter:"));
    label->setBuddy(fEditFilter);
    auto* filter = new QHBoxLayout(fGroupBoxFilter);
    filter->setContentsMargins(6, 3, 6, 3);
    filter->addWidget(label);
    filter->addWidget(fEditFilter, 1);
    fGroupBoxFilter->hide();
    connect(Command("ShowFilterButton"), &QAction::toggled, fGroupBoxFilter, &QWidget::setVisible);

    auto* panel1 = new QWidget;
    panel1->setObjectName("Panel1");
    auto* all = new QVBoxLayout(panel1);
    all->setContentsMargins(0, 0, 0, 0);
    all->setSpacing(0);
    all->addWidget(fGroupBoxFilter);
    all->addWidget(fMiddleSplitter, 1);
    setCentralWidget(panel1);
}

void TMainForm1::MakeFilterMenu()
{
    fFilterMenu = new QMenu(tr("File Types"), this);
    fFilterItems = new QActionGroup(this);
    QMenu* menu = fFilterMenu;
    for (int entry = 0; entry < FileFilterCount; ++entry) {
        if (entry == FiltersBesideMore)
            menu = fFilterMenu->addMenu(tr("More"));
        QAction* item =
            menu->addAction(tr(FileFilterEntries[entry].Caption), this, [this, entry] { SetFilter(entry); });
        item->setCheckable(true);
        fFilterItems->addAction(item);
    }
}

void TMainForm1::MakeToolBars()
{
    fAddressBar = addToolBar(tr("Address"));
    fAddressBar->setObjectName("Panel5");
    fAddressBar->setMovable(false);
    fAddressBar->setContextMenuPolicy(Qt::PreventContextMenu);
    fAddressBar->addActions({ Command("Back1"), Command("Forward1"), Command("UpFolder1") });
    fAddress->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    fAddressBar->addWidget(fAddress);
    fAddressBar->addAction(Command("ExpandedView1"));

    fToolBar1->addActions({ Command("Cut1"), Command("Copy1"), Command("Paste1") });
    fToolBar1->addSeparator();
    fToolBar1->addActions({ Command("Refresh1"), Command("ShowFilterButton") });
    auto* filter = static_cast<QToolButton*>(fToolBar1->widgetForAction(Command("ShowFilterButton")));
    filter->setMenu(fFilterMenu);
    filter->setPopupMode(QToolButton::MenuButtonPopup);

    MakeThumbviewBar();

    QToolBar& bar = fPreview->ToolBar4();
    bar.addActions({ Command("PreviousImage1"), Command("NextImage1") });
    bar.addSeparator();
    bar.addActions({ Command("RotateCCW1"), Command("RotateCW1") });
    bar.addSeparator();
    bar.addAction(Command("Fit1"));
    bar.addWidget(&fPreview->GaugeBar1());
    bar.addActions({ Command("FullScreen1"), Command("ImageInfo1") });

    for (QToolBar* toolBar : { fAddressBar, fToolBar1, fToolBar2, &bar }) {
        toolBar->setIconSize({ 16, 16 });
        toolBar->setFocusPolicy(Qt::NoFocus);
    }
}

void TMainForm1::MakeThumbviewBar()
{
    fPresentation = new TListPresentation(*fThumbnails, this);
    connect(fPresentation, &TListPresentation::ThumbSizeChosen, this, &TMainForm1::SetThumbSize);
    const auto addMenuButton = [this](QMenu& menu) {
        auto* button = new QToolButton;
        button->setMenu(&menu);
        button->setPopupMode(QToolButton::InstantPopup);
        button->setIcon(menu.icon());
        button->setToolTip(menu.title());
        fToolBar2->addWidget(button);
        return button;
    };
    addMenuButton(fPresentation->ViewMenu());
    addMenuButton(fPresentation->SortAscendingMenu());
    addMenuButton(fPresentation->SortDescendingMenu());
    fThumbSizeButton = addMenuButton(fPresentation->ThumbSizeMenu());
    fToolBar2->addActions({ Command("ReloadThumbnail1"), Command("FullScreen1"), Command("ImageInfo1") });
}

void TMainForm1::MakeMenus()
{
    const auto add = [this](QMenu* menu, const std::initializer_list<const char*>& names) {
        for (const char* name : names) {
            if (*name)
                menu->addAction(Command(name));
            else
                menu->addSeparator();
        }
        return menu;
    };
    fZoomMenu = add(new QMenu(tr("Zoom"), this), { "Fit1", "" });
    fPreview->Zoom().AddTo(*fZoomMenu);

    QMenu* file = menuBar()->addMenu(tr("&File"));
    add(file->addMenu(tr("New")), { "Folder1" });
    add(file, { "", "FullScreen1", "ImageInfo1", "", "Exit1" });
    add(menuBar()->addMenu(tr("&Edit")),
        { "Cut1", "Copy1", "Paste1", "Delete1", "Rename1", "", "SelectAll1", "DeselectAll1", "InvertSelection1" });
    add(menuBar()->addMenu(tr("&Tools")), { "Options1" });
    QMenu* view = add(menuBar()->addMenu(tr("Vie&w")), { "OpenFileExplorerHere1", "ExpandedView1", "" });
    add(view, { "ModeSwitch1", "ModeSwitch2", "", "Refresh1" });
    view->addMenu(fFilterMenu);
    view->addSeparator();
    for (QMenu* menu :
        { &fPresentation->ViewMenu(), &fPresentation->SortAscendingMenu(), &fPresentation->SortDescendingMenu() }) {
        view->addMenu(menu);
        menu->menuAction()->setVisible(false); // on the Thumbview tab only
    }

    fPopupMenuNew = new QMenu(this);
    add(fPopupMenuNew, { "Back1", "Forward1", "" });
    add(fPopupMenuNew->addMenu(tr("New")), { "Folder1" });
    add(fPopupMenuNew,
        { "Cut1", "Copy1", "Paste1", "Delete1", "Rename1", "", "SelectAll1", "DeselectAll1", "",
            "OpenFileExplorerHere1", "Refresh1" });

    fPopupMenu1 = new QMenu(this);
    add(fPopupMenu1, { "FullScreen1", "ImageInfo1", "" });
    add(fPopupMenu1->addMenu(tr("Display")), { "PreviousImage1", "NextImage1" });
    add(fPopupMenu1->addMenu(tr("Rotate")), { "RotateCW1", "RotateCCW1", "RotatebyEXIFOrientation1" });
    fPopupMenu1->addMenu(fZoomMenu);

    const auto popUp = [this](QAbstractScrollArea* view, QMenu* menu) {
        view->setContextMenuPolicy(Qt::CustomContextMenu);
        connect(view, &QWidget::customContextMenuRequested, this,
            [view, menu](QPoint point) { menu->popup(view->viewport()->mapToGlobal(point)); });
    };
    popUp(fDetails, fPopupMenuNew);
    popUp(fThumbnails, fPopupMenuNew);
    popUp(fTree, fPopupMenuNew);
    popUp(&fPreview->Image1(), fPopupMenu1);
}

void TMainForm1::MakeStatusBar()
{
    constexpr int Stretch[] = { 2, 2, 1, 4 };
    for (int panel = 0; panel < 4; ++panel) {
        fPanels[panel] = new QLabel;
        fPanels[panel]->setMinimumWidth(60);
        fPanels[panel]->setTextFormat(Qt::PlainText);
        statusBar()->addWidget(fPanels[panel], Stretch[panel]);
    }
}
