#include "viewer/fullview/BigPicture.h"

#include "imaging/io/hub/IO.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/processing/engine/Proc.h"
#include "imaging/processing/geometry/Orientation.h"
#include "imaging/processing/geometry/Rotate.h"
#include "suite/picture/PictureTexts.h"

#include <QApplication>
#include <QCloseEvent>
#include <QFileInfo>
#include <QLabel>
#include <QPointer>
#include <QScreen>
#include <QSlider>
#include <QToolBar>

namespace {

struct THourglass
{
    THourglass() { QApplication::setOverrideCursor(Qt::WaitCursor); }
    ~THourglass() { QApplication::restoreOverrideCursor(); }
    THourglass(const THourglass&) = delete;
    THourglass& operator=(const THourglass&) = delete;
};

bool IsArchive(const QString& path)
{
    return path.endsWith(".zip", Qt::CaseInsensitive);
}

} // namespace

TBigPicture::TBigPicture(QWidget* parent)
    : QMainWindow(parent)
    , fImage1(new TZidarUdView(this))
    , fGaugeBar2(new QSlider(Qt::Horizontal, this))
    , fZoom(new TZoomCommands(*fImage1, *fGaugeBar2, Options))
{
    setWindowModality(Qt::ApplicationModal);
    setContextMenuPolicy(Qt::NoContextMenu);
    setCentralWidget(fImage1);
    MakeCommands();
    MakeToolBar();
    MakePopupMenu();
    MakeStatusBar();
    connect(fImage1, &TZidarUdView::DblClick, this, &QWidget::close);
    connect(fImage1, &TZidarUdView::MouseDown, this, &TBigPicture::Image1MouseDown);
    connect(fImage1, &TZidarUdView::MouseMove, this, [this](QMouseEvent* event) { Image1MouseMove(*event); });
    connect(fZoom, &TZoomCommands::PreviousImage, this, &TBigPicture::PreviousImageExecute);
    connect(fZoom, &TZoomCommands::NextImage, this, &TBigPicture::NextImageExecute);
    ApplyOptions();
    ShowMode();
    ImageMenuEnabled();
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

void TBigPicture::ApplyOptions()
{
    Options.ApplyTo(*fImage1);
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
    fList = &list;
    fToSelect = -1;
    ShowItem(selected, 1);
    PlaceWindow();
    UpdateMonitors();
    fImage1->setFocus();
    return true;
}

void TBigPicture::closeEvent(QCloseEvent* event)
{
    event->accept();
    TFullViewList* const list = std::exchange(fList, nullptr);
    if (!list)
        return;
    fImage1->EndQuickZoom();
    fImage1->Blank();
    PictureLoader().Forget();
    ImageMenuEnabled();
    hide(); // the main window can take the focus again
    list->Returned(list->Count() > 1 ? fToSelect : -1);
    Q_EMIT Closed();
}

// ---- Modes

void TBigPicture::SetOriginalSize(bool originalSize)
{
    const bool changed = originalSize != fOriginalSize;
    fOriginalSize = originalSize;
    ShowMode();
    const bool reduced = fList && !fImage1->IsEmpty() && fImage1->IO().Params().JPEG_ScaleUsed > 1;
    if (changed && reduced && Options.JpegScale == ioJPEG_AUTOCALC)
        ShowItem(fList->Selected(), 1); // needs all of it now
    else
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
    fImage1->SetAutoShrink(false);
    ShowMode();
    if (fList)
        PlaceWindow();
}

void TBigPicture::ShowMode()
{
    (fOriginalSize ? fOriginalSizeMode : fShrinkToFit)->setChecked(true);
    fChangeWindowMode->setText((fOriginalSize ? fOriginalSizeMode : fShrinkToFit)->iconText());
    fToolBar->setVisible(!fFullScreenView);
    statusBar()->setVisible(!fFullScreenView);
    // One key leads in and out.
    const QKeySequence key(Qt::CTRL | Qt::Key_F);
    fFullScreen->setShortcut(fFullScreenView ? QKeySequence() : key);
    fUnhide->setShortcut(fFullScreenView ? key : QKeySequence());
    fFullScreen->setVisible(!fFullScreenView);
    fUnhide->setVisible(fFullScreenView);
}

void TBigPicture::ApplyWindowMode()
{
    const TIEPaintLock lock(*fImage1);
    if (fOriginalSize)
        fZoom->BackTo100Size();
    else
        fZoom->FitZoom(fFullScreenView);
}

void TBigPicture::PlaceWindow()
{
    if (!isVisible()) // where nobody places windows, this is what it gets
        setGeometry(screen()->availableGeometry());
    if (fFullScreenView)
        showFullScreen();
    else
        showMaximized();
}

void TBigPicture::GoToMonitor(int monitor)
{
    const QList<QScreen*> screens = QGuiApplication::screens();
    if (monitor >= screens.size() || screen() == screens[monitor])
        return;
    showNormal(); // a maximised window can't be moved
    setGeometry(screens[monitor]->availableGeometry());
    PlaceWindow();
}

void TBigPicture::changeEvent(QEvent* event)
{
    if (event->type() == QEvent::ActivationChange)
        UpdateMonitors();
    QMainWindow::changeEvent(event);
}

void TBigPicture::UpdateMonitors()
{
    const auto monitors = QGuiApplication::screens().size();
    if (monitors <= 2)
        fGotoMenu->setEnabled(monitors == 2);
    for (QAction* item : fGotoMenu->actions())
        item->setEnabled(fGotoMenu->isEnabled());
}

// ---- Pictures

TPictureWish TBigPicture::WishFor(const QString& path) const
{
    TPictureWish wish = Options.WishFor(path, (QSizeF(screen()->size()) * screen()->devicePixelRatio()).toSize());
    if (fOriginalSize && wish.JpegScale == ioJPEG_AUTOCALC)
        wish.JpegScale = ioJPEG_FULLSIZE;
    return wish;
}

void TBigPicture::Step(int direction)
{
    if (!fList)
        return;
    const int from = fList->Selected(), to = from + direction;
    if (from < 0 || to < 0 || to >= fList->Count())
        return;
    fList->Select(to);
    if (fList->IsFolder(to)) { // folders end the walk
        fList->Select(from);
        fToSelect = from;
        ShowItem(from, direction);
    } else {
        if (!IsArchive(fList->PathAt(to)))
            fToSelect = to;
        ShowItem(to, direction);
    }
    fList->Stepped();
}

void TBigPicture::ShowItem(int index, int direction)
{
    const THourglass hourglass;
    const TIEPaintLock lock(*fImage1);
    const QString path = fList->PathAt(index), name = QFileInfo(path).fileName();
    QString status = name;
    if (IsKnownImageFormat(path)) {
        const bool complete = PictureLoader().Load(*fImage1, WishFor(path));
        ApplyWindowMode();
        if (!fImage1->IsEmpty())
            status += SizeAndScaleText(fImage1->IO().Params());
        if (!complete)
            status += " - " + PictureLoader().Error();
    } else {
        fImage1->Blank();
    }
    fFileText->setText(status.replace(QLatin1Char('\n'), QLatin1Char(' '))); // a name may have several lines
    setWindowTitle(name);
    ImageMenuEnabled();
    DecodeNeighbours(index, direction);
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
    PictureLoader().DecodeAhead(wishes);
}

void TBigPicture::Turn(const std::function<void()>& turn)
{
    const THourglass hourglass;
    const TIEPaintLock lock(*fImage1);
    fImage1->Proc().AutoUndo = false; // turning back undoes it
    turn();
}

void TBigPicture::RotateCW1Click()
{
    Turn([this] { fImage1->Proc().Rotate(270, ierFast); });
}

void TBigPicture::RotateCCW1Click()
{
    Turn([this] { fImage1->Proc().Rotate(90, ierFast); });
}

void TBigPicture::RotatebyEXIFOrientation1Click()
{
    Turn([this] {
        IEApplyEXIFOrientation(fImage1->IEBitmap(), fImage1->IO().Params().EXIF_Orientation);
        fImage1->Proc().Update();
    });
}

// ---- Mouse

void TBigPicture::Image1MouseDown(QMouseEvent* event)
{
    if (event->button() == Qt::BackButton)
        PreviousImageExecute();
    else if (event->button() == Qt::ForwardButton)
        NextImageExecute();
}

void TBigPicture::Image1MouseMove(const QMouseEvent& event)
{
    fPosition->setText(tr("Position - %1:%2").arg(event.pos().x()).arg(event.pos().y()));
    if (!fImage1->hasFocus())
        fImage1->setFocus();
}
