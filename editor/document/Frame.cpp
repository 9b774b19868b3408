#include "editor/document/Frame.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/widgets/ProgressWindow.h"
#include "editor/options/Options.h"
#include "imaging/bitmap/Progress.h"
#include "platform/Failure.h"
#include "platform/Stopped.h"

#include <QApplication>
#include <QMainWindow>
#include <QMdiArea>
#include <QMenuBar>
#include <QPainter>
#include <QProgressBar>
#include <QProgressDialog>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QStatusBar>
#include <QTabBar>
#include <QThread>
#include <QToolBar>
#include <QVBoxLayout>

namespace {

constexpr int ProgressWidth = 180, ProgressHeight = 16;
constexpr int TabTextWidth = 200;
constexpr qint64 LongWork = 700; // milliseconds, after which it can be stopped
constexpr QSize RoomBeside { 200, 5 }; // a window that would be larger than the area
constexpr QSize SmallestWindow { 320, 160 };

void KeepInside(QWidget& window, QSize room)
{
    window.resize(window.size().boundedTo(room.expandedTo(SmallestWindow)));
    window.move(std::max(0, std::min(window.x(), room.width() - window.width())),
        std::max(0, std::min(window.y(), room.height() - window.height())));
}

class TDocumentArea : public QMdiArea
{
protected:
    void paintEvent(QPaintEvent* event) override
    {
        QMdiArea::paintEvent(event);
        if (!subWindowList().isEmpty())
            return;
        QPainter painter(viewport());
        painter.setPen(background().color().lightness() < 140 ? Qt::lightGray : Qt::black);
        painter.drawText(viewport()->rect(), Qt::AlignCenter, tr("Open an image with Ctrl+O, or drop files here."));
    }

    void changeEvent(QEvent* event) override
    {
        QMdiArea::changeEvent(event);
        if (event->type() == QEvent::PaletteChange)
            setBackground(palette().dark()); // which it takes only once by itself
    }

    // Without scroll bars, what the area's edge covers would be out of reach.
    void resizeEvent(QResizeEvent* event) override
    {
        QMdiArea::resizeEvent(event);
        for (QMdiSubWindow* window : subWindowList())
            if (!window->isMaximized() && !window->isMinimized())
                KeepInside(*window, viewport()->size());
    }
};

} // namespace

TEditorFrame::TEditorFrame(QMainWindow& window)
    : fWindow(window)
    , fCommands(window)
    , fArea(new TDocumentArea)
    , fTabs(new QTabBar)
    , fTopToolBar(MakeToolBar("TopToolBar1", tr("Image")))
    , fLeftToolBar(MakeToolBar("LeftToolBar1", tr("Selection")))
    , fLayerToolBar(MakeToolBar("LayerToolBar", tr("Layers and Brushes")))
{
    auto* middle = new QWidget;
    auto* layout = new QVBoxLayout(middle);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(fTabs);
    layout->addWidget(fArea, 1);
    window.setCentralWidget(middle);
    window.addToolBar(Qt::TopToolBarArea, fTopToolBar);
    window.addToolBar(Qt::LeftToolBarArea, fLeftToolBar);
    window.addToolBarBreak(Qt::LeftToolBarArea);
    window.addToolBar(Qt::LeftToolBarArea, fLayerToolBar);

    auto* panel = new QWidget; // keeps the bar's place, which so can appear without a new layout
    panel->setFixedSize(ProgressWidth, ProgressHeight);
    fProgressBar = new QProgressBar(panel);
    fProgressBar->setObjectName("ProgressBar1");
    fProgressBar->setGeometry(panel->rect());
    fProgressBar->hide();
    window.statusBar()->addWidget(panel);
    fProgressEnd.setSingleShot(true);
    fProgressEnd.callOnTimeout(this, [this] {
        fProgressBar->hide();
        fProgressBar->reset();
        delete fStopWindow;
    });

    fArea->setActivationOrder(QMdiArea::ActivationHistoryOrder); // a close leads back to the document used before
    fTabs->setDocumentMode(true);
    fTabs->setExpanding(false);
    fTabs->setTabsClosable(true);
    fTabs->setElideMode(Qt::ElideNone); // many tabs scroll, instead of shrinking to dots
    fTabs->setFocusPolicy(Qt::NoFocus);
    fTabs->hide();
    connect(fTabs, &QTabBar::currentChanged, this, [this](int index) { Activate(*fDocuments[index]); });
    connect(fTabs, &QTabBar::tabCloseRequested, this, [this](int index) { fDocuments[index]->close(); });
    connect(fArea, &QMdiArea::subWindowActivated, this, [this](QMdiSubWindow* child) {
        if (auto* document = qobject_cast<TMDIChild*>(child); fDocuments.contains(document))
            SetActive(document);
    });
}

TEditorFrame::~TEditorFrame()
{
    fArea->disconnect(this);
    const QList<TMDIChild*> documents = std::exchange(fDocuments, {});
    SetActive(nullptr);
    qDeleteAll(documents);
}

QList<QWidget*> TEditorFrame::ToolBars() const
{
    return { fTopToolBar, fLeftToolBar, fLayerToolBar };
}

// ---- Documents

TMDIChild& TEditorFrame::Document() const
{
    if (!fActive)
        Fail(tr("No image is open."));
    return *fActive;
}

void TEditorFrame::Activate(TMDIChild& document)
{
    if (document.isMinimized())
        document.showNormal();
    fArea->setActiveSubWindow(&document);
    SetActive(&document);
}

void TEditorFrame::CheckFiles(const QStringList& written)
{
    for (TMDIChild* document : fDocuments)
        document->CheckFiles(written);
}

void TEditorFrame::ShowNewFiles(const QStringList& written, bool areTurned)
{
    for (TMDIChild* document : QList(fDocuments))
        document->ShowNewFile(written, areTurned);
    RefreshControls();
}

void TEditorFrame::SetActive(TMDIChild* document)
{
    if (std::exchange(fActive, document) == document)
        return;
    for (TMDIChild* known : fDocuments)
        known->SetTabStop(known == document);
    UpdateTabs();
    Q_EMIT DocumentActivated(document);
    RefreshControls();
}

void TEditorFrame::UpdateTabs()
{
    const QSignalBlocker silent(fTabs);
    while (fTabs->count() > fDocuments.size())
        fTabs->removeTab(fTabs->count() - 1);
    for (int i = 0; i < fDocuments.size(); ++i) {
        const QString mark = fDocuments[i]->HasUnsavedWork() ? " *" : "", shown = fDocuments[i]->Name() + mark;
        if (i < fTabs->count() && fTabs->tabData(i) == shown)
            continue; // measuring the texts of many takes longer than opening a picture
        const QString name = fTabs->fontMetrics().elidedText(fDocuments[i]->ShortName(), Qt::ElideMiddle, TabTextWidth);
        if (i == fTabs->count())
            fTabs->addTab(MenuText(name) + mark);
        else
            fTabs->setTabText(i, MenuText(name) + mark);
        fTabs->setTabToolTip(i, PlainToolTip(fDocuments[i]->Name()));
        fTabs->setTabData(i, shown);
    }
    fTabs->setCurrentIndex(int(fDocuments.indexOf(fActive)));
    fTabs->setVisible(!fDocuments.isEmpty());
}

TMDIChild& TEditorFrame::Add(const std::function<void(TMDIChild&)>& fill)
{
    auto filling = std::make_unique<TMDIChild>();
    filling->OnProgress = [this](int percent) { return ShowProgress(percent); };
    fill(*filling);
    TMDIChild& document = *filling.release();
    connect(&document, &TMDIChild::Closed, this, [this, &document] { Remove(document); });
    connect(&document, &TMDIChild::StateChanged, this, [this] {
        UpdateTabs();
        fCommands.UpdateSoon();
        Q_EMIT HistoryChanged();
    });
    fDocuments += &document;
    UpdateTabs();
    Q_EMIT DocumentCreated(document);
    Place(document);
    Activate(document);
    document.View().setFocus();
    return document;
}

void TEditorFrame::Place(TMDIChild& document)
{
    const bool maximized = Options().General.OpenImagesAsMaximized || (fActive && fActive->isMaximized());
    fArea->parentWidget()->layout()->activate(); // the first document brings the tab bar
    fArea->addSubWindow(&document);
    document.ensurePolished();
    const QSize room = fArea->viewport()->size();
    QSize size = document.IdealSize();
    if (size.width() > room.width())
        size.setWidth(room.width() - RoomBeside.width());
    if (size.height() > room.height())
        size.setHeight(room.height() - RoomBeside.height());
    size = size.expandedTo(SmallestWindow);
    document.resize(size);
    document.View().SetAutoShrink(true);
    document.show();
    if (!document.isMaximized())
        KeepInside(document, room);
    if (maximized)
        document.showMaximized();
}

void TEditorFrame::Remove(TMDIChild& document)
{
    const qsizetype index = fDocuments.indexOf(&document);
    fDocuments.removeAt(index);
    document.disconnect(this);
    {
        const QSignalBlocker silent(fTabs);
        fTabs->removeTab(int(index));
    }
    UpdateTabs();
    if (fActive != &document)
        return;
    TMDIChild* usedLast = nullptr;
    for (QMdiSubWindow* window : fArea->subWindowList(QMdiArea::ActivationHistoryOrder))
        if (auto* other = qobject_cast<TMDIChild*>(window); fDocuments.contains(other))
            usedLast = other;
    SetActive(usedLast);
}

QString TEditorFrame::NewName(const QString& wanted) const
{
    if (!wanted.isEmpty())
        return wanted;
    for (qsizetype number = fDocuments.size() + 1;; ++number)
        if (const QString name = tr("New%1").arg(number); std::ranges::count(fDocuments, name, &TMDIChild::Name) == 0)
            return name;
}

TMDIChild& TEditorFrame::OpenImageFile(const QString& path)
{
    return Add([&](TMDIChild& document) { document.LoadFromFile(path, &fWindow); });
}

TMDIChild& TEditorFrame::NewDocument(const QString& name)
{
    return Add([&](TMDIChild& document) { document.MakeBlank(NewName(name)); });
}

TMDIChild& TEditorFrame::NewDocument(TIEBitmap image, const QString& name)
{
    return Add([&](TMDIChild& document) { document.MakeFrom(NewName(name), std::move(image)); });
}

TMDIChild& TEditorFrame::NewBlankImage(const QString& name)
{
    return Add([&](TMDIChild& document) { document.MakeBlank(NewName(name), true); });
}

void TEditorFrame::LockMenus(bool locked)
{
    fOpening = locked;
    for (QWidget* bar : ToolBars() + QList<QWidget*> { fWindow.menuBar() })
        bar->setEnabled(!locked);
    fCommands.Update();
}

void TEditorFrame::OpenFiles(const QStringList& paths)
{
    fWaiting += paths;
    if (fOpening || fWaiting.isEmpty()) // the list that is being opened takes them along
        return;
    QStringList failures;
    fOpening = true;
    while (!fWaiting.isEmpty()) {
        const QString path = fWaiting.takeFirst();
        try {
            if (const QString warning = OpenImageFile(path).LoadWarning(); !warning.isEmpty())
                failures += path + ": " + warning;
        } catch (const TStopped&) {
            fWaiting.clear();
        } catch (const std::bad_alloc&) {
            failures += tr("%1: There is not enough memory.").arg(path);
        } catch (const std::exception& error) {
            failures += path + ": " + QString::fromUtf8(error.what());
        }
        if (fWaiting.isEmpty())
            break;
        LockMenus(true);
        QApplication::processEvents();
    }
    LockMenus(false);
    ShowFailures(&fWindow, tr("Open"), tr("Not everything could be opened."), failures);
}

bool TEditorFrame::IsIdle() const
{
    return !fOpening && !QApplication::activeModalWidget();
}

// ---- Editing

void TEditorFrame::Edit(const QString& caption, const TOperation& operation)
{
    Document().EndEditing();
    Document().ChooseBackground();
    EditCurrentLayer(caption, operation);
}

void TEditorFrame::EditCurrentLayer(const QString& caption, const TOperation& operation)
{
    TMDIChild& document = Document();
    TZidarUdView& view = document.View();
    const auto refresh = qScopeGuard([this] { RefreshControls(); });
    const TIEPaintLock lock(view);
    ShowProgress(0);
    const TIEWorkListener working([&document](int percent) { document.ShowProgress(percent); });
    document.Edit(caption, [&] { operation(document.Proc()); });
}

void TEditorFrame::EditAtOnce(const QString& caption, const TOperation& operation)
{
    Edit({}, [&](TZidarUdProc& proc) { Document().EditAtOnce(caption, [&] { operation(proc); }); });
}

// Painting takes longer than a small picture's work.
bool TEditorFrame::ShowProgress(int percent)
{
    constexpr int Patience = 200, Pause = 50; // milliseconds, before the bar is shown and between two paintings
    if (QThread::currentThread() != thread() || fIsAsking) // then it is no part of the work that holds the window
        return true;
    if (!fProgressEnd.isActive()) {
        fNextProgress.setRemainingTime(Patience);
        fWorkTime.start();
    }
    fProgressEnd.start(0);
    if (!fNextProgress.hasExpired())
        return true;
    if (!fProgressBar->isVisible())
        fWindow.statusBar()->clearMessage(); // it covers the bar
    fProgressBar->show();
    if (percent != TIEWorkListener::Unknown)
        fProgressBar->setValue(percent); // paints at once
    const bool goesOn = !fWorkTime.hasExpired(LongWork) || OfferToStop();
    fNextProgress.setRemainingTime(Pause);
    return goesOn;
}

// The work holds the window's thread, so whatever else waits is done here; but the user can do nothing except stop it.
bool TEditorFrame::OfferToStop()
{
    if (!fStopWindow) {
        QWidget* const above = QApplication::activeModalWidget();
        fStopWindow = new QProgressDialog(tr("......Please wait......"), tr("&Stop"), 0, 100, above ? above : &fWindow);
        fStopWindow->setWindowTitle(fWindow.windowTitle());
        auto* const stop = new QPushButton(tr("&Stop"));
        stop->setAutoDefault(false); // a key that was meant for the picture ends no work
        stop->setFocusPolicy(Qt::NoFocus);
        fStopWindow->setCancelButton(stop);
        fStopWindow->setWindowModality(Qt::ApplicationModal);
        fStopWindow->setAutoClose(false);
        fStopWindow->setAutoReset(false);
        fStopWindow->show();
    }
    fProgressEnd.stop();
    const QScopedValueRollback asking(fIsAsking, true);
    const TInnerLoop working(TInnerLoop::Work, [this] { fStopWindow->cancel(); });
    fStopWindow->setValue(std::max(fProgressBar->value(), 0));
    QApplication::processEvents();
    fProgressEnd.start(0);
    return !fStopWindow->wasCanceled();
}

void TEditorFrame::RefreshControls()
{
    fCommands.UpdateSoon();
    Q_EMIT HistoryChanged();
    Q_EMIT ControlsOutdated();
}
