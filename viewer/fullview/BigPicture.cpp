#include "viewer/fullview/BigPicture.h"

#include "controls/commands/Messages.h"
#include "controls/commands/StatusPanel.h"
#include "controls/widgets/ToolWindow.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/registry/FileFormats.h"
#include "suite/picture/PictureTexts.h"
#include "suite/picture/PictureView.h"
#include "suite/picture/ZoomCommands.h"
#include "suite/settings/FormStorage.h"
#include "viewer/options/Options.h"

#include <QApplication>
#include <QCloseEvent>
#include <QFileInfo>
#include <QLineEdit>
#include <QPointer>
#include <QScreen>
#include <QStatusBar>
#include <QToolBar>
#include <QWindow>

namespace {

bool IsArchive(const QString& path)
{
    return path.endsWith(".zip", Qt::CaseInsensitive);
}

int IndexOf(const QString& path, const TFullViewList& list) // -1 when it isn't listed
{
    int index = list.Count() - 1;
    while (index >= 0 && list.PathAt(index) != path)
        --index;
    return index;
}

} // namespace

TBigPicture::TBigPicture(QWidget* parent)
    : QMainWindow(parent)
    , fCommands(*this)
    , fPicture(new TPictureView(Options().FullScreen))
    , fBar(MakeToolBar("ToolBar1", tr("Full View")))
    , fImageInfo(fCommands, *this, [this] { return !fPicture->IsEmpty(); })
    , fMultipage(fCommands, *this, *fPicture, Qt::LeftDockWidgetArea)
{
    setWindowModality(Qt::ApplicationModal);
    setContextMenuPolicy(Qt::NoContextMenu);
    setCentralWidget(fPicture);
    MakeCommands();
    MakeMenusAndBars();
    fPicture->OnFit = [this] { ApplyWindowMode(); };
    fImageInfo.Select = [this](const QString& path) {
        const int index = fList ? IndexOf(path, *fList) : -1;
        if (index < 0)
            return;
        fList->Select(index);
        fToSelect = path;
        ShowItem(index, 1);
    };
    connect(fPicture, &TPictureView::PictureChanged, this, &TBigPicture::ShowFileStatus);
    connect(fPicture, &TZidarUdView::PhotoRead, this, &TBigPicture::ShowFileStatus);
    connect(fPicture, &TZidarUdView::DblClick, this, &QWidget::close);
    connect(fPicture, &TZidarUdView::MouseDown, this, &TBigPicture::PictureMouseDown);
    connect(fPicture, &TZidarUdView::MouseMove, this, [this](QMouseEvent* event) { PictureMouseMove(*event); });

    constexpr int StandsStill = 50; // milliseconds
    fLookAhead.setSingleShot(true);
    fLookAhead.setInterval(StandsStill);
    connect(&fLookAhead, &QTimer::timeout, this,
        [this] { PictureLoader().LookAhead(fOriginalSize && fList ? fPicture->Look() : TPhotoLook()); });
    connect(fPicture, &TZidarUdView::ViewChange, &fLookAhead, qOverload<>(&QTimer::start));

    const TColorOption& background = Options().Colors.FullScreenBackgroundColor;
    background.Watch(this, [this, &background] { fPicture->SetBackground(TColorOptions::InUse(background)); });
    Options().FullViewMode.Watch(this, [this] { ApplyModeOptions(); });
}

TBigPicture::~TBigPicture() = default;

TBigPicture& GetBigPicture()
{
    static QPointer<TBigPicture> window;
    if (!window) {
        window = new TBigPicture;
        QObject::connect(qApp, &QCoreApplication::aboutToQuit, window, [] { delete window; });
    }
    return *window;
}

QStringList TBigPicture::SelectedPaths() const
{
    return fList && !fShown.isEmpty() ? QStringList(fShown) : QStringList();
}

// The one that is seen, whatever has its name by now.
QList<TFile> TBigPicture::SelectedFiles() const
{
    return !fShown.isEmpty() && fPicture->Path() == fShown ? QList { fPicture->File() }
                                                           : TSelectedFiles::SelectedFiles();
}

void TBigPicture::FilesChanged(const QStringList&)
{
    fPicture->FollowFile();
    fImageInfo.LoadandShowImageInfo();
}

// ---- Opening and closing

bool TBigPicture::Open(TFullViewList& list)
{
    const int selected = list.Selected();
    if (selected < 0 || list.IsFolder(selected) || !IsKnownImageFormat(list.PathAt(selected)))
        return false;
    const QWidget* opener = QApplication::activeWindow();
    if (opener && !windowHandle()) // later it stays on the monitor where it was
        setScreen(opener->screen());
    if (!isVisible()) // where nobody places windows, this is what it gets
        setGeometry(screen()->availableGeometry());
    if (opener) { // both are minimised and come back together
        create();
        windowHandle()->setTransientParent(opener->windowHandle());
    }
    fList = &list;
    fToSelect.clear();
    list.Opened();
    list.OnChange = [this] { FollowList(); };
    ShowItem(selected, 1);
    PlaceWindow();
    fPicture->setFocus();
    return true;
}

void TBigPicture::closeEvent(QCloseEvent* event)
{
    event->setAccepted(fImageInfo.Close());
    if (!event->isAccepted())
        return;
    TFullViewList* const list = std::exchange(fList, nullptr);
    if (!list)
        return;
    if (!fPicture->IsEmpty())
        list->HasShown(fPicture->File());
    fPicture->EndQuickZoom();
    fPicture->ShowNothing();
    fMultipage.CloseMultipageView();
    PictureLoader().Forget();
    hide(); // the main window can take the focus again
    list->OnChange = {};
    int index = fToSelect.isEmpty() || list->Count() < 2 ? -1 : list->Selected();
    if (index >= 0 && list->PathAt(index) != fToSelect) // an archive
        index = IndexOf(fToSelect, *list);
    list->Returned(index);
    Q_EMIT Closed();
}

// ---- Modes

void TBigPicture::ApplyModeOptions()
{
    const TFullViewModeOptions& mode = Options().FullViewMode;
    SetOriginalSize(mode.OriginalSize);
    if (mode.FullScreenView)
        FullScreenView1Click();
    else
        Unhide1Click();
}

void TBigPicture::SetOriginalSize(bool originalSize)
{
    fOriginalSize = originalSize;
    ShowMode();
    ApplyWindowMode();
}

void TBigPicture::FullScreenView1Click()
{
    fFullScreenView = true;
    ShowMode();
    ApplyWindowMode();
    if (fList)
        PlaceWindow();
}

void TBigPicture::Unhide1Click()
{
    if (!fFullScreenView)
        return;
    fFullScreenView = false;
    if (fPicture->IsFitted())
        fPicture->ZoomCommands().FitZoom();
    ShowMode();
    if (fList)
        PlaceWindow();
}

void TBigPicture::ShowMode()
{
    fCommands["ChangeWindowModeButton"].setText(fCommands[fOriginalSize ? "OriginalSize1" : "ShrinkToFit1"].iconText());
    fBar->setVisible(!fFullScreenView);
    statusBar()->setVisible(!fFullScreenView);
    fCommands.Update();
}

void TBigPicture::ApplyWindowMode()
{
    const TIEPaintLock lock(*fPicture);
    if (fOriginalSize)
        fPicture->ZoomCommands().BackTo100Size();
    else
        fPicture->ZoomCommands().FitZoom(fFullScreenView);
}

void TBigPicture::PlaceWindow()
{
    if (fFullScreenView)
        showFullScreen();
    else if (isFullScreen())
        LeaveFullScreen(*this, Qt::WindowMaximized);
    else
        showMaximized();
}

void TBigPicture::GoToMonitor(int monitor)
{
    const QList<QScreen*> screens = QGuiApplication::screens();
    if (monitor >= screens.size() || screen() == screens[monitor])
        return;
    if (!PlacesWindows()) {
        ShowFullScreenOn(*screens[monitor], *this);
        fFullScreenView = true;
        ShowMode();
        return ApplyWindowMode();
    }
    showNormal(); // a maximised window can't be moved
    setGeometry(screens[monitor]->availableGeometry());
    PlaceWindow();
}

// ---- Pictures

TPictureWish TBigPicture::WishFor(const QString& path) const
{
    return Options().FullScreen.WishFor(path, (QSizeF(screen()->size()) * screen()->devicePixelRatio()).toSize());
}

void TBigPicture::Step(int direction)
{
    if (!fList || fMultipage.Step(direction))
        return;
    const int to = fList->Next(direction);
    const bool ends = to >= 0 && fList->IsFolder(to); // folders end the walk
    const int index = ends ? fList->Selected() : to;
    if (index < 0)
        return;
    fList->Select(index);
    if (const QString path = fList->PathAt(index); ends || !IsArchive(path))
        fToSelect = path;
    ShowItem(index, direction);
    fList->Stepped();
}

// The picture shown may have been renamed, or another file may have replaced it, which nobody has seen.
void TBigPicture::FollowList()
{
    const int index = fList->Selected();
    if (index < 0 && (fShown.isEmpty() || IndexOf(fShown, *fList) >= 0)) {
        fShown.clear();
        fPicture->ShowNothing(tr("Another file has replaced this picture."));
        ShowFileStatus();
        fCommands.Update();
    }
    const QString path = index < 0 ? fShown : fList->PathAt(index);
    if (path == fShown)
        return;
    if (fToSelect == fShown || fShown.isEmpty())
        fToSelect = path;
    ShowItem(index, 1);
}

void TBigPicture::ShowItem(int index, int direction)
{
    fAdded.clear();
    const bool isUpToDate = fList->IsUpToDate(index);
    fShown = isUpToDate ? fList->PathAt(index) : QString();
    if (!isUpToDate)
        fPicture->ShowNothing(tr("Reading the folder..."));
    else if (IsKnownImageFormat(fShown))
        fPicture->Load(WishFor(fShown));
    else
        fPicture->ShowNothing(IsVideoSelected() ? tr("This is a video.") : tr("This kind of file can't be shown."));
    ShowFileStatus();
    fImageInfo.LoadandShowImageInfo();
    fMultipage.CheckMultiplePages();
    fCommands.Update();
    if (!fPicture->Path().isEmpty())
        DecodeNeighbours(index, direction);
}

void TBigPicture::ShowFileStatus()
{
    const QString name = QFileInfo(SelectedPath()).fileName();
    QString facts = fPicture->IsEmpty() ? QString() : SizeAndScaleText(*fPicture);
    if (!fPicture->Error().isEmpty())
        facts += " - " + fPicture->Error();
    fFileText->SetText(InFavorites() ? SelectedPath() : name, facts + fAdded);
    setWindowTitle(OneLine(name));
}

void TBigPicture::AddToFavorites1Click()
{
    if (OnAddToFavorites && OnAddToFavorites(SelectedPaths()))
        fAdded += " (*)";
    ShowFileStatus();
}

void TBigPicture::DecodeNeighbours(int index, int direction)
{
    std::vector<TPictureWish> wishes;
    for (const int neighbour : { index + direction, index + 2 * direction, index - direction }) {
        if (neighbour < 0 || neighbour >= fList->Count() || fList->IsFolder(neighbour))
            continue;
        if (const QString path = fList->PathAt(neighbour); IsKnownImageFormat(path))
            wishes.push_back(WishFor(path));
    }
    fPicture->WhenLoaded([wishes] { PictureLoader().DecodeAhead(wishes); });
}

// ---- Mouse and keys

void TBigPicture::PictureMouseDown(QMouseEvent* event)
{
    if (event->button() == Qt::BackButton)
        fCommands.Run("PreviousImage1");
    else if (event->button() == Qt::ForwardButton)
        fCommands.Run("NextImage1");
}

void TBigPicture::PictureMouseMove(const QMouseEvent& event)
{
    fPosition->SetText(tr("Position - %1:%2").arg(event.pos().x()).arg(event.pos().y()));
    const bool typing =
        qobject_cast<QLineEdit*>(QApplication::focusWidget()); // the next blank would go to the next picture
    if (!fPicture->hasFocus() && !fMultipage.IsShown() && !typing)
        fPicture->setFocus();
}

// Esc closes what floats above the picture before the picture itself.
bool TBigPicture::event(QEvent* event)
{
    const bool isKey = event->type() == QEvent::ShortcutOverride || event->type() == QEvent::KeyPress;
    TToolWindow* tool =
        isKey && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape ? TToolWindow::FloatingAbove(*this) : nullptr;
    if (!tool)
        return QMainWindow::event(event);
    event->accept();
    if (event->type() == QEvent::KeyPress)
        tool->close();
    return true;
}

// Only keys that the control with the focus has no use for come here.
void TBigPicture::keyPressEvent(QKeyEvent* event)
{
    const bool isCommand =
        event->key() < Qt::Key_Escape && event->modifiers() & (Qt::ControlModifier | Qt::AltModifier);
    if (isCommand && fShown.isEmpty() && fList && fList->Selected() >= 0)
        ShowNote(*this, tr("The picture isn't there yet: nothing was done."));
    const bool sideways = event->key() == Qt::Key_Left || event->key() == Qt::Key_Right;
    if (!sideways || (fImageInfo.IsShown() && fMultipage.IsShown()))
        QMainWindow::keyPressEvent(event);
    else if (fPicture->hasFocus()) // and nothing to scroll
        Step(event->key() == Qt::Key_Left ? -1 : 1);
    else
        fPicture->setFocus();
}
