#include "carrowby/main/CarrowbyForm.h"

#include "carrowby/controlbox/ControlBox.h"
#include "carrowby/custom/CustomShowPage.h"
#include "carrowby/desktop/AutoRun.h"
#include "carrowby/jumpto/JumpToForm.h"
#include "carrowby/launch/ImageCommands.h"
#include "carrowby/main/SettingsPages.h"
#include "carrowby/multimedia/MultimediaPage.h"
#include "carrowby/show/ShowCommands.h"
#include "carrowby/zoomview/ZoomViewForm.h"
#include "controls/commands/Messages.h"
#include "controls/commands/Spoken.h"
#include "controls/commands/StatusPanel.h"
#include "platform/IniStore.h"
#include "platform/SettingsFolders.h"
#include "platform/desktop/ActiveWindow.h"
#include "suite/about/AboutBox.h"
#include "suite/application/OwnedWindow.h"
#include "suite/application/SuiteApplication.h"
#include "suite/application/WindowTitle.h"

#include <QAbstractItemView>
#include <QAbstractSpinBox>
#include <QComboBox>
#include <QFile>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QMouseEvent>
#include <QScreen>
#include <QScrollArea>
#include <QSystemTrayIcon>
#include <QTabWidget>
#include <QToolBar>
#include <QToolButton>
#include <QVBoxLayout>

namespace {

const QString Title = QStringLiteral("Torvane Carrowby");

// Bare keys belong to the field that has the focus.
bool FieldWantsKey(const QWidget* focus, const QKeyEvent& key)
{
    if (key.modifiers().testAnyFlags(Qt::ControlModifier | Qt::AltModifier) || key.key() == Qt::Key_Escape)
        return false;
    return qobject_cast<const QLineEdit*>(focus) || qobject_cast<const QAbstractSpinBox*>(focus)
        || qobject_cast<const QComboBox*>(focus) || qobject_cast<const QAbstractItemView*>(focus)
        || (qobject_cast<const QAbstractButton*>(focus) && key.key() == Qt::Key_Space);
}

// The widest page doesn't keep the window from being narrow.
QWidget* Scrolling(QWidget* page)
{
    auto* area = new QScrollArea;
    area->setFrameShape(QFrame::NoFrame);
    area->setFocusPolicy(Qt::NoFocus);
    area->setWidgetResizable(true);
    area->setWidget(page);
    area->viewport()->setAutoFillBackground(false);
    page->setAutoFillBackground(false);
    area->setFixedHeight(std::max(page->sizeHint().height(), 7 * page->fontMetrics().height()));
    return area;
}

// In the middle of the player, on whatever background it has.
QLabel* MakeNotice(QWidget& player)
{
    auto* notice = new QLabel;
    notice->setAttribute(Qt::WA_TransparentForMouseEvents);
    notice->setAutoFillBackground(true);
    notice->setPalette(QPalette(Qt::black, Qt::black));
    notice->setMargin(8);
    auto* layout = new QVBoxLayout(&player);
    layout->setSizeConstraint(QLayout::SetNoConstraint);
    layout->addWidget(notice, 0, Qt::AlignCenter);
    return notice;
}

// An open menu grows to the right with its captions.
void KeepOnScreen(QMenu& menu)
{
    const QRect room = menu.screen()->geometry();
    if (menu.isVisible() && menu.geometry().right() > room.right())
        menu.move(std::max(room.left(), room.right() + 1 - menu.width()), menu.y());
}

} // namespace

TCarrowbyForm::TCarrowbyForm()
{
    setObjectName("CarrowbyForm");
    fPlayer.setObjectName("TransitionPlayer");
    fPlayer.setFocusPolicy(Qt::StrongFocus);
    fPlayer.installEventFilter(this);
    MakeCommands();
    fCustomShow = new TCustomShowPage(fCommands, fOptions, fShow, fFolders);
    MakePopupMenu();
    fControlBox = new TControlBoxForm(fCommands, fOptions, fShow);
    connect(&fCommands.Menu("ControlBoxMenu"), &QMenu::aboutToShow, this, [this] { fModes.SetCursorHidden(false); });
    MakeLayout();
    FollowOptions();
    connect(&fShow, &TShow::Changed, this, &TCarrowbyForm::ShowStatus);
    connect(&fFolders, &TFolderSource::HandedOver, this, &TCarrowbyForm::ShowBrowsePage);
    connect(&fShow, &TShow::Started, &fPlayer, qOverload<>(&QWidget::setFocus)); // no field keeps the keys for stepping
    connect(this, &TProgramForm::Ended, &fShow, &TShow::Stop);
    ShowStatus();
    fCommands.Update();
    fPlayer.setFocus();
}

// Hiding tells the fields that they lose the focus, while there is still someone to hear of it.
TCarrowbyForm::~TCarrowbyForm()
{
    fPlayer.removeEventFilter(this);
    fShow.Stop();
    hide();
}

void TCarrowbyForm::MakeCommands()
{
    AddShowCommands(fCommands, fShow, fOptions);
    AddImageCommands(fCommands, fShow, fOptions);
    AddHelpMenu(fCommands);
    fCommands.Add({
        { "JumpToSpecificImage1", tr("Jump To Specific Image"), "go-jump", { Qt::CTRL | Qt::Key_J },
            [this] { JumpToSpecificImage1Click(); }, [this] { return !fOptions.RandomChangeSet; } },
        { "ZoomView", tr("Zoom View"), "zoom-in", { Qt::CTRL | Qt::Key_L }, [this] { ZoomView1Click(); },
            [this] { return !fShow.ShownImage().isEmpty(); } },
        { "ControlBox1", tr("Control Box"), "configure-toolbars", { Qt::CTRL | Qt::Key_B },
            [this] { fControlBox->Toggle(); } },
        { "ShowMainPopup", tr("Show Popup Menu"), "", { Qt::CTRL | Qt::SHIFT | Qt::Key_F10 },
            [this] { PopUp(fPopupPoint.isNull() ? fPlayer.mapToGlobal(QPoint()) : fPopupPoint); } },
        { "Exit1", tr("E&xit"), "application-exit", { Qt::ALT | Qt::Key_F4 }, [this] { close(); } },
    });
    connect(&fShow, &TShow::ListReplaced, this, [this] {
        if (auto* jumpTo = findChild<TJumpToForm*>())
            jumpTo->done(TJumpToForm::ListReplaced);
    });
}

void TCarrowbyForm::MakePopupMenu()
{
    AddReopeningItem("StartShow1", tr("&Start Show") + "\tCtrl+S", "StartShowAction");
    AddReopeningItem("StopShow1", tr("S&top Show") + "\tEsc", "StopShow");
    AddReopeningItem("PreviousImage1", {}, "ChangePreviousImage");
    AddReopeningItem("CurrentImage1", {}, "RotateZero");
    AddReopeningItem("NextImage1", {}, "ChangeNextImage");
    const QMenu& menu = fCommands.AddMenu({ "PopupMenu1", {}, "",
        { "StartShow1", "StopShow1", "", "PreviousImage1", "CurrentImage1", "NextImage1", "Skip1",
            "JumpToSpecificImage1", "BackToStart1", "", "MarkImage1", "RatingColorLabels1", "Rotate1", "SetWallpaper1",
            "", "FullScreenView", "BorderOnlyView", "NormalView", "ZoomView", "ControlBox1", "GoTo1", "Cursor1",
            "Desktop1", "Minimize1", "", "Editor1", "Search1", "Kestrane1", "OpenWith1", "SendTo1",
            "OpenFileExplorerHere1", "", "Help1", "Exit1" } });
    connect(&menu, &QMenu::aboutToShow, this, [this] {
        fModes.SetCursorHidden(false);
        fShow.SelectShown();
        fPoppedUp = false;
    });
    fPlayer.setContextMenuPolicy(Qt::CustomContextMenu);
    connect(
        &fPlayer, &QWidget::customContextMenuRequested, this, [this](QPoint at) { PopUp(fPlayer.mapToGlobal(at)); });
}

// After it the pop-up menu stands there again, for the next step.
void TCarrowbyForm::AddReopeningItem(const QByteArray& name, const QString& text, const QByteArray& command)
{
    const auto run = [this, command] {
        fCommands.Run(command);
        if (fPoppedUp)
            QTimer::singleShot(0, this, [this] { PopUp(fPopupPoint); });
    };
    QAction& item = fCommands.Add({ name, text, "", {}, run });
    item.setIcon(command == "RotateZero" ? QIcon::fromTheme("image-x-generic") : fCommands[command].icon());
    connect(&fCommands[command], &QAction::enabledChanged, &item, &QAction::setEnabled);
}

void TCarrowbyForm::PopUp(QPoint point)
{
    fPopupPoint = point;
    fCommands.Menu("PopupMenu1").popup(point);
    fPoppedUp = true;
}

void TCarrowbyForm::MakeLayout()
{
    QToolBar* bar = MakeToolBar("ToolBar1", tr("Show"));
    AddShowButtons(*bar, fCommands, fShow, { "", "*", "*", "" });
    fCommands.Fill(*bar, { "", "MarkImage1", "Rotate1", "", "FullScreenView", "GoTo1" });
    fPages = MakePages();
    fNotice = MakeNotice(fPlayer);
    QWidget* status = MakeStatusBar();

    setCentralWidget(new QWidget);
    auto* layout = new QVBoxLayout(centralWidget());
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(status);
    layout->addWidget(&fPlayer, 1);
    layout->addWidget(bar);
    layout->addWidget(fPages);
    connect(&fModes, &TWindowModes::ViewChanged, this, [=, this] {
        for (QWidget* control : std::initializer_list<QWidget*> { status, bar, fPages })
            control->setVisible(fModes.View() == wvNormal);
    });
}

QWidget* TCarrowbyForm::MakeStatusBar()
{
    auto* bar = new QWidget;
    bar->setObjectName("StatusBar1");
    auto* layout = new QHBoxLayout(bar);
    layout->setContentsMargins(4, 2, 4, 2);
    layout->addWidget(fCurrentImagePanel = new TStatusPanel, 1);
    layout->addWidget(fNextImagePanel = new TStatusPanel, 1);
    return bar;
}

QTabWidget* TCarrowbyForm::MakePages()
{
    auto* pages = new QTabWidget;
    pages->setObjectName("PageControl1");
    pages->setAccessibleName(tr("Settings"));
    pages->setTabPosition(QTabWidget::South);
    pages->setFocusPolicy(Qt::TabFocus);
    pages->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    const auto add = [pages](const QString& caption, QWidget* page) {
        return pages->widget(pages->addTab(Scrolling(page), caption));
    };
    add(tr("Image Change Settings"), MakeChangePage(fOptions));
    add(tr("Image Transition Settings"), MakeTransitionPage(fOptions));
    add(tr("Image Layout Settings"), MakeLayoutPage(fOptions));
    add(tr("Rotate Settings"), MakeRotatePage(fOptions));
    add(tr("Image Info"), MakeImageInfoPage(fOptions));
    add(tr("Multimedia"), fMultimedia = new TMultimediaPage(fOptions, fShow));
    fBrowseTab = add(tr("Browse"), fFolders.MakePage());
    fCustomShowTab = add(tr("Custom Show"), fCustomShow);
    add(tr("Desktop Mode"), MakeDesktopModePage(fOptions));
    add(tr("Options"), MakeOptionsPage(fOptions, *this));
    return pages;
}

void TCarrowbyForm::FollowOptions()
{
    const auto autoRun = [this] {
        RunGuarded(
            this, fOptions.AutoRunwhenWindowsStarts.Caption, [this] { SetAutoRun(fOptions.AutoRunwhenWindowsStarts); });
    };
    findChild<QWidget*>(fOptions.AutoRunwhenWindowsStarts.Name)->setDisabled(IsPortable());
    OnChangeOf(fOptions.AutoRunwhenWindowsStarts, this, autoRun);
    if (fOptions.AutoRunwhenWindowsStarts.WasStored())
        autoRun();
    fOptions.ShowTrayIcon.Watch(this, [this] { ShowTrayIconClick(); });
    connect(qApp, &QGuiApplication::applicationStateChanged, &fShow, [this](Qt::ApplicationState state) {
        if (state == Qt::ApplicationActive)
            return;
        if (NewestWindowHasKeys() && fMultimedia->PlayerComes())
            TSuiteApplication::BringToFront(*this);
        else if (fOptions.StopCarrowbyIfInActive)
            fShow.Stop();
    });
}

void TCarrowbyForm::ShowTrayIconClick()
{
    delete std::exchange(fTrayIcon, nullptr);
    if (!fOptions.ShowTrayIcon)
        return;
    fTrayIcon = new QSystemTrayIcon(windowIcon(), this);
    fTrayIcon->setContextMenu(&fCommands.Menu("PopupMenu1"));
    connect(fTrayIcon, &QSystemTrayIcon::activated, this, [this](QSystemTrayIcon::ActivationReason reason) {
        if (reason == QSystemTrayIcon::Trigger || reason == QSystemTrayIcon::DoubleClick)
            TSuiteApplication::BringToFront(*this);
        if (reason == QSystemTrayIcon::Trigger)
            PopUp(QCursor::pos());
    });
    fTrayIcon->show();
    ShowStatus();
}

// ---- Life

void TCarrowbyForm::Start(const QStringList& arguments)
{
    fModes.Launch();
    if (arguments.value(0) == MultiSwitch)
        fFolders.KeepApart();
    if (!OpenCustomShow(arguments)) {
        fCustomShow->TakeKept();
        fFolders.List(fOptions.LastPlace());
    } else if (!fCustomShow->HasEntries() && fFolders.Folders().isEmpty() && !fOptions.SuppressNoImagesFound)
        QTimer::singleShot(0, &fFolders, &TFolderSource::ReportNoImages);
    if (fOptions.AutoStartShow && !fShow.Running())
        fFolders.StartWhenListed();
}

// Whoever hands over a folder deletes the stored custom show, and may name the same folder as before.
void TCarrowbyForm::OpenAgain(const QStringList& arguments)
{
    TProgramForm::OpenAgain(arguments);
    if (arguments.value(0) == MultiSwitch) // a further instance has ended
        return;
    fFolders.PollFolderKey();
    if (!OpenCustomShow(arguments) && arguments.isEmpty() && fShow.Source() == ssCustomShow
        && !fFolders.Folders().isEmpty()) {
        fFolders.List();
        ShowBrowsePage();
    }
    if (fOptions.AutoStartShow && !fShow.Running())
        fFolders.StartWhenListed();
}

void TCarrowbyForm::ShowBrowsePage()
{
    if (fPages->currentWidget() == fCustomShowTab)
        fPages->setCurrentWidget(fBrowseTab);
}

// That of the arguments, or without any the stored one. False: it is the folders' turn.
bool TCarrowbyForm::OpenCustomShow(const QStringList& arguments)
{
    const bool named =
        !arguments.isEmpty() && arguments.size() <= 2 && arguments.last().endsWith(".vfl", Qt::CaseInsensitive);
    const bool stored = QFile::exists(TCustomShowPage::StoredFile());
    if (!named && !(stored && arguments.isEmpty()))
        return stored;
    bool opened = false;
    RunGuarded(this, tr("Load Custom Show"), [&] {
        named ? fCustomShow->ApplyListFile(arguments.last()) : fCustomShow->ApplyStored();
        opened = true;
    });
    if (fCustomShow->HasEntries())
        fPages->setCurrentWidget(fCustomShowTab);
    return opened || fShow.Source() == ssCustomShow;
}

void TCarrowbyForm::SaveSettings()
{
    fOptions.WriteToAppStorage();
    if (const TListPlace place = fShow.Place(); place.Index >= 0)
        fOptions.WriteLastPlace(place);
    fModes.SaveWindowPlacement();
}

bool TCarrowbyForm::FormCloseQuery()
{
    return TProgramForm::FormCloseQuery()
        && fCustomShow->MayForgetMarked(tr("Close, and forget the images that you have marked?"), tr("C&lose"));
}

bool TCarrowbyForm::HasUnsavedWork() const
{
    return TProgramForm::HasUnsavedWork() || fCustomShow->HasUnsavedWork();
}

bool TCarrowbyForm::event(QEvent* event)
{
    if (event->type() == QEvent::Show) // a change of the border makes another window, which needs its caption
        ShowStatus();
    if (event->type() != QEvent::ShortcutOverride || !FieldWantsKey(focusWidget(), *static_cast<QKeyEvent*>(event)))
        return TProgramForm::event(event);
    event->accept();
    return true;
}

void TCarrowbyForm::mousePressEvent(QMouseEvent* event)
{
    if (event->button() == Qt::BackButton)
        fCommands.Run("ChangePreviousImage");
    if (event->button() == Qt::ForwardButton)
        fCommands.Run("ChangeNextImage");
}

// The mouse's own buttons for back and forward work over the player too.
bool TCarrowbyForm::eventFilter(QObject* watched, QEvent* event)
{
    // Who sits before a picture at which the show has stopped tries one of these; remote controls have F5.
    static const QList<int> goOn = { Qt::Key_Space, Qt::Key_Return, Qt::Key_Enter, Qt::Key_F5 };
    if (event->type() == QEvent::KeyPress && goOn.contains(static_cast<QKeyEvent*>(event)->key())) {
        fCommands.Run("StartShowAction");
        return true;
    }
    if (event->type() != QEvent::MouseButtonPress && event->type() != QEvent::MouseButtonDblClick)
        return TProgramForm::eventFilter(watched, event);
    auto* press = static_cast<QMouseEvent*>(event);
    mousePressEvent(press);
    return press->button() == Qt::BackButton || press->button() == Qt::ForwardButton;
}

// ---- The show

void TCarrowbyForm::ShowStatus()
{
    const auto nameOf = [](const QString& path) { return path.section(u'/', -1); };
    const TSlide& shown = fShow.Shown();
    const QString name = nameOf(fShow.ShownImage()), coming = nameOf(fShow.LoadedImage());
    const bool forward = fShow.Forward() || fOptions.RandomChangeSet;
    const QString current = tr("Current Image: "), next = forward ? tr("Next Image: ") : tr("Previous Image: ");
    const QString basicInfo = name.isEmpty() ? QString()
                                             : QStringLiteral(" - (%1 x %2) - (%3)")
                                                   .arg(shown.Size.width())
                                                   .arg(shown.Size.height())
                                                   .arg(shown.Wish.Position);
    SetWholeWindowTitle(*this, Title + basicInfo);
    fCurrentImagePanel->SetText(current + fShow.ShownImage());
    fNextImagePanel->SetText(fFolders.Busy() ? tr("Listing the folders...") : next + fShow.LoadedImage());

    fNotice->setVisible(name.isEmpty() && !fShow.Running());
    fNotice->setText(fFolders.Busy()   ? tr("Listing the folders...")
            : fShow.List().Count() > 0 ? tr("Click here to start the show.")
                                       : tr("Choose a folder under \"Browse\", or a list under \"Custom Show\"."));
    SetSpokenName(fPlayer, name.isEmpty() ? fNotice->text() : name + basicInfo);

    const auto inMenu = [this](const QString& text) {
        return MenuText(fontMetrics().elidedText(text, Qt::ElideMiddle, 40 * fontMetrics().averageCharWidth()));
    };
    const QString item = '&' + next + inMenu(coming);
    fCommands["CurrentImage1"].setText(current + inMenu(name));
    fCommands["PreviousImage1"].setText((forward ? tr("Previous Image") : item) + "\tLeft");
    fCommands["NextImage1"].setText((forward ? item : tr("Next Image")) + "\tRight");
    KeepOnScreen(fCommands.Menu("PopupMenu1"));

    const QString hint = current + name + '\n' + next + coming;
    fCurrentImagePanel->parentWidget()->setToolTip(PlainToolTip(hint));
    fControlBox->SetStatus(name + basicInfo, hint);
    if (fTrayIcon)
        fTrayIcon->setToolTip(hint);
    const auto markSource = [this](QWidget* tab, const QString& caption, TShowSource source) {
        fPages->setTabText(fPages->indexOf(tab), caption + (fShow.Source() == source ? " *" : ""));
    };
    markSource(fBrowseTab, tr("Browse"), ssFolders);
    markSource(fCustomShowTab, tr("Custom Show"), ssCustomShow);
    fScreenSaver.SetHeld(fShow.Running());
}

void TCarrowbyForm::JumpToSpecificImage1Click()
{
    const TPictureList& list = fShow.List();
    if (list.Count() == 0)
        return fFolders.ReportNoImages();
    const int shown = fShow.ShownIndex() >= 0 ? fShow.ShownIndex() : std::clamp(list.Index, 0, list.Count() - 1);
    auto& form = OwnedWindow<TJumpToForm>(*this);
    if (const int chosen = form.Execute(list.Pictures(), shown); chosen >= 0)
        fShow.JumpTo(chosen); // the same show, with the music that plays
    else if (form.result() != TJumpToForm::ListReplaced) // then a new show may be running
        fShow.Stop();
}

void TCarrowbyForm::ZoomView1Click()
{
    fShow.Stop();
    OwnedWindow<TZoomViewForm>(*this).Execute({ .Path = fShow.ShownImage(),
                                                  .Upright = fShow.Shown().Wish.Turn.Upright,
                                                  .Quarters = fShow.Shown().Quarters,
                                                  .InShape = true },
        fOptions.MouseInteractForZoomView == 1);
}
