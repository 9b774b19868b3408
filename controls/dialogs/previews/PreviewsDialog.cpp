#include "controls/dialogs/previews/PreviewsDialog.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/commands/StatusPanel.h"
#include "controls/dialogs/previews/EffectPage.h"
#include "controls/widgets/GrownWithLetters.h"
#include "controls/widgets/KeepChosen.h"
#include "imaging/drawing/Styles.h"
#include "imaging/processing/effects/EffectKind.h"

#include <QApplication>
#include <QCheckBox>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QListWidget>
#include <QPushButton>
#include <QScreen>
#include <QSplitter>
#include <QStackedWidget>
#include <QToolButton>

namespace {

constexpr QSize DefaultSize(619, 462);
constexpr double ZoomStep = 1.5;

QString Caption(const QString& name, QSize size)
{
    return QStringLiteral("%1   %2 × %3").arg(name).arg(size.width()).arg(size.height());
}

bool RunDialog(TIEPreviewsRun& run)
{
    auto* view = dynamic_cast<TZidarUdView*>(run.Engine.AttachedZidarUd());
    TfPreviews form(run, view ? view->window() : QApplication::activeWindow());
    if (run.Engine.OnPreview)
        run.Engine.OnPreview(form);
    std::optional<TIEPaintLock> lock;
    if (view) {
        lock.emplace(*view);
        Q_EMIT view->ShowDialog(&form);
    }
    return WaitForAnswer(form) == QDialog::Accepted;
}

} // namespace

void InstallPreviewsDialog()
{
    IEPreviewsDialog() = RunDialog;
}

TfPreviews::TfPreviews(TIEPreviewsRun& run, QWidget* parent)
    : QDialog(parent)
    , fRun(run)
    , fEffect(run.Effect)
    , fSourcePane(new TPreviewPane)
    , fResultPane(new TPreviewPane)
    , fSourceCaption(new TStatusPanel)
    , fResultCaption(new TStatusPanel)
    , fRenderer(run.Subject, *fSourcePane, *fResultPane)
{
    fEffect.Enabled = true;
    fSpectrumWork.Patience = 50;
    fSpectrumWork.OnFailure = [this](const QString& reason) { fSourcePane->SetMessage(reason); };
    setWindowFlag(Qt::WindowMaximizeButtonHint, run.IsResizeable);
    if (run.Engine.PreviewFontEnabled)
        setFont(run.Engine.PreviewFont().ToQFont());

    auto* splitter = new QSplitter(Qt::Vertical);
    splitter->setChildrenCollapsible(false);
    splitter->addWidget(MakePanes());
    splitter->addWidget(MakePages());
    splitter->setStretchFactor(0, 1);
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(9, 4, 9, 9);
    layout->addWidget(splitter, 1);
    layout->addLayout(MakeButtons());

    connect(&fRenderer, &TPreviewRenderer::StateChange, this, &TfPreviews::StateChanged);
    connect(&fRenderer, &TPreviewRenderer::DraftShown, this, &TfPreviews::StateChanged);
    TakeGeometry();
    ShowPage(run.Effect.Operation);
    if (fPageList->currentRow() < 0)
        fPageList->setCurrentRow(0);
    if (!fPageList->isHidden())
        fPageList->setFocus(); // not the first box, which is Lock Preview
}

// ---- Layout

QWidget* TfPreviews::MakePanes()
{
    auto* panes = new QWidget;
    auto* grid = new QGridLayout(panes);
    grid->setContentsMargins(0, 0, 0, 3);
    grid->setVerticalSpacing(2);
    fSourcePane->setObjectName("SourcePane");
    fResultPane->setObjectName("ResultPane");
    const auto* view = dynamic_cast<TZidarUdView*>(fRun.Engine.AttachedZidarUd());
    fLockCheckBox = new QCheckBox("Loc&k Preview");
    fLockCheckBox->setObjectName("LockCheckBox");
    fLockCheckBox->setToolTip("The result stays as it is while you change values");
    fLockCheckBox->setChecked(fRun.Options & prppDefaultLockPreview);
    fLockCheckBox->setFocusPolicy(Qt::TabFocus);
    connect(fLockCheckBox, &QCheckBox::toggled, this, [this] { ShowResult(); });
    int column = 0;
    for (const auto& [caption, pane] : { std::pair(fSourceCaption, fSourcePane), { fResultCaption, fResultPane } }) {
        pane->Background = fRun.Engine.Background();
        if (view)
            pane->MouseWheelParams = view->MouseWheelParams;
        connect(pane, &TPreviewPane::PlaceChange, this, &TfPreviews::PlaceChanged);
        auto* heading = new QHBoxLayout;
        heading->addWidget(caption, 1);
        if (pane == fResultPane)
            heading->addWidget(fLockCheckBox);
        grid->addLayout(heading, 0, column);
        grid->addWidget(pane, 1, column);
        grid->setColumnStretch(column++, 1);
    }
    fResultPane->SetMessage(fLockCheckBox->isChecked() ? "The preview is locked." : "Working…");
    fSourcePane->PaintMarks = [this](QPainter& painter) { Kind().PaintMarks(painter, fEffect, SourceSize()); };
    connect(fSourcePane, &TPreviewPane::Resized, this, &TfPreviews::StateChanged);
    connect(fSourcePane, &TPreviewPane::ToolBegin, this, [this] { fAtToolBegin = fEffect; });
    connect(fSourcePane, &TPreviewPane::ToolDrag, this, [this](const TEffectDrag& drag) {
        TIEImageEffect dragged = fAtToolBegin;
        Kind().Drag(dragged, Source(), drag);
        Edit(dragged, fAtToolBegin);
    });
    return panes;
}

QWidget* TfPreviews::MakePages()
{
    constexpr int LinesOfControls = 6, WidestPage = 760;
    fPageList = new QListWidget;
    fPageList->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    KeepChosen(*fPageList);
    fPageList->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Ignored);
    for (const TIEEffectKind* kind : IEEffectKinds())
        if (fRun.Effects.Covers(kind->Operation))
            (new QListWidgetItem(kind->Name, fPageList))->setData(Qt::UserRole, int(kind->Operation));
    fPageList->setFixedWidth(fontMetrics().horizontalAdvance(IEPreviewEffectToStr(peContrast)) + 28);
    connect(fPageList, &QListWidget::currentRowChanged, this, &TfPreviews::PageChosen);

    fPageStack = new QStackedWidget;
    fPageStack->setMaximumWidth(WidestPage);
    fPageStack->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Ignored);
    fPageStack->setMinimumHeight(LinesOfControls * (fontMetrics().height() + 14)); // the pictures keep their size
    auto* pages = new QWidget;
    auto* layout = new QHBoxLayout(pages);
    layout->setContentsMargins(0, 3, 0, 0);
    layout->setSpacing(12);
    layout->addWidget(fPageList);
    layout->addWidget(fPageStack, 1);
    layout->addStretch();
    fPageList->setHidden(fPageList->count() == 1);
    return pages;
}

QLayout* TfPreviews::MakeButtons()
{
    const struct
    {
        const char *Text, *Icon, *Key;
        double Factor, Percent; // the new zoom is the present one by this factor, and so much more
    } zooms[] = { { "Zoom Out", "zoom-out", "Ctrl+-", 1 / ZoomStep, 0 },
        { "Zoom In", "zoom-in", "Ctrl++", ZoomStep, 0 }, { "Fit", "zoom-fit-best", "Ctrl+0", 0, 0 },
        { "Actual Size", "zoom-original", "Ctrl+1", 0, 100 } };
    auto* layout = new QHBoxLayout;
    layout->setSpacing(0);
    for (const auto& zoom : zooms) {
        auto* action = new QAction(QIcon::fromTheme(zoom.Icon), zoom.Text, this);
        action->setShortcut(QKeySequence(zoom.Key));
        action->setToolTip(QStringLiteral("%1 (%2)").arg(zoom.Text, zoom.Key));
        connect(action, &QAction::triggered, this,
            [this, zoom] { fSourcePane->ZoomTo(fSourcePane->Geometry().Zoom() * zoom.Factor + zoom.Percent); });
        auto* button = new QToolButton;
        button->setDefaultAction(action);
        button->setAutoRaise(true);
        button->setMinimumWidth(30); // without icons their texts would widen the dialog
        button->setIconSize({ 22, 22 });
        button->setFocusPolicy(Qt::NoFocus);
        layout->addWidget(button);
    }
    layout->addSpacing(6);
    layout->addWidget(fZoomLabel = new QLabel, 1);

    if (fRun.Options & prppShowResetButton) {
        auto* reset = new QPushButton("&Reset");
        reset->setObjectName("ResetButton");
        reset->setAutoDefault(false);
        reset->setToolTip(fRun.Options & prppResetSelectedTab ? "Reset this page" : "Reset all pages");
        connect(reset, &QPushButton::clicked, this, &TfPreviews::ResetButtonClick);
        layout->addWidget(reset);
        layout->addSpacing(18);
    }
    fButtons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    connect(fButtons, &QDialogButtonBox::accepted, this, &TfPreviews::accept);
    connect(fButtons, &QDialogButtonBox::rejected, this, &TfPreviews::reject);
    if (fRun.NeedsResult && !(fRun.Options & prppSingleEffectOnly)) { // a description holds only one effect
        QPushButton* apply = fButtons->addButton(QDialogButtonBox::Apply);
        apply->setObjectName("ApplyButton");
        apply->setText("&Apply");
        apply->setAutoDefault(false);
        apply->setToolTip("Keep this result and go on with another effect");
        connect(apply, &QPushButton::clicked, this, [this] { WhenReady(&TfPreviews::KeepResult); });
    }
    layout->addWidget(fButtons);
    return layout;
}

void TfPreviews::TakeGeometry()
{
    const auto side = [](int asked, int stored, int usual) {
        return asked >= 1 ? asked : stored >= 1 ? stored : usual;
    };
    const QPoint stored(fEffect.DialogLeft, fEffect.DialogTop);
    const QScreen* storedScreen = stored.x() >= 0 && stored.y() >= 0 ? QGuiApplication::screenAt(stored) : nullptr;
    const QRect room = (storedScreen ? storedScreen
            : parentWidget()         ? parentWidget()->screen()
                                     : screen())
                           ->availableGeometry();
    const QSize usual = GrownWithLetters(DefaultSize, *this);
    resize(QSize(side(fRun.FormSize.width(), fEffect.DialogWidth, usual.width()),
        side(fRun.FormSize.height(), fEffect.DialogHeight, usual.height()))
               .boundedTo(room.size()));
    if (!fRun.IsResizeable)
        setFixedSize(size().expandedTo(minimumSizeHint()));
    const bool asked = fRun.FormPlace.x() >= 0 || fRun.FormPlace.y() >= 0;
    fCentred = !asked && !storedScreen;
    move(asked ? fRun.FormPlace : storedScreen ? stored : room.center() - rect().center());
}

void TfPreviews::KeepGeometry()
{
    fRun.Effect.DialogWidth = width();
    fRun.Effect.DialogHeight = height();
    if (fCentredAt == pos())
        return;
    fRun.Effect.DialogLeft = x();
    fRun.Effect.DialogTop = y();
}

void TfPreviews::showEvent(QShowEvent* event)
{
    QDialog::showEvent(event);
    if (std::exchange(fCentred, false))
        fCentredAt = pos();
    ShowResult(); // now that the panes have their size
}

// ---- The effect

void TfPreviews::ShowPage(TPreviewEffect operation)
{
    for (int row = 0; row < fPageList->count(); ++row)
        if (fPageList->item(row)->data(Qt::UserRole) == int(operation))
            fPageList->setCurrentRow(row);
}

void TfPreviews::PageChosen()
{
    fEffect.Operation = TPreviewEffect(fPageList->currentItem()->data(Qt::UserRole).toInt());
    setWindowTitle(IEPreviewEffectToStr(fEffect.Operation));
    fJustKept.reset();
    BringUpPage();
}

void TfPreviews::BringUpPage()
{
    TEffectPage*& page = fPages[fEffect.Operation];
    if (!page) {
        const TIEBitmap& source = *fRun.Subject->SourceFor(fEffect.Operation); // whatever the page's method is
        fPageStack->addWidget(page = new TEffectPage(fEffect.Operation, source, fRun.Engine.FiltersInitialDir));
        connect(page, &TEffectPage::Edited, this, [this](const TIEImageEffect& effect) { Edit(effect, fEffect); });
        QWidget* last = fPageList;
        for (QWidget* control : page->findChildren<QWidget*>())
            if (control->focusPolicy() != Qt::NoFocus && control->parentWidget()->focusPolicy() == Qt::NoFocus
                && control->window() == this) {
                setTabOrder(last, control); // else behind the buttons, which were made before it
                last = control;
            }
    }
    Present(fEffect, fEffect);
    fPageStack->setCurrentWidget(page);
}

void TfPreviews::Edit(TIEImageEffect effect, const TIEImageEffect& before)
{
    if (fWhenReady)
        return;
    fJustKept.reset();
    Present(std::move(effect), before);
}

void TfPreviews::Present(TIEImageEffect effect, const TIEImageEffect& before)
{
    Kind().Settle(effect, before, SourceSize());
    fEffect = std::move(effect);
    fPages[fEffect.Operation]->Show(fEffect);
    ShowSource();
    if (isVisible())
        ShowResult();
}

TIEImageEffect TfPreviews::WithPagesOf(const TIEImageEffect& start, TPreviewEffects pages) const
{
    TIEImageEffect reset = fEffect;
    reset.AssignEx(start, pages, true);
    return reset;
}

void TfPreviews::ResetButtonClick()
{
    const TIEImageEffect reset = WithPagesOf(fRun.Options & prppHardReset ? fRun.Engine.InitialEffect() : fRun.Effect,
        fRun.Options & prppResetSelectedTab ? fEffect.Operation : fRun.Effects.Without({}));
    Edit(reset, reset);
}

// ---- The pictures

void TfPreviews::ShowResult(bool despiteLock)
{
    if (despiteLock || !fLockCheckBox->isChecked())
        fRenderer.Show(fJustKept ? TIEImageEffect(peAll) : fEffect);
    StateChanged();
}

void TfPreviews::ShowSource()
{
    const auto source = fRun.Subject->SourceFor(fEffect);
    const bool spectrum = fEffect.Operation == peFFT, gray = fEffect.FFT_GrayScale;
    fSourceCaption->SetText(spectrum
            ? "Frequencies"
            : Caption(fRun.Subject->KeepsToSelection(fEffect) ? "Selection" : "Source", SourceSize()));
    fSourcePane->SetTool(Kind().HasTool(fEffect));
    fSourcePane->update();
    if (!spectrum) {
        fSpectrumWork.Abandon();
        fSpectrumIsGray.reset();
        std::shared_ptr<TShownPicture>& picture = fSources[source.get()];
        if (!picture)
            picture = std::make_shared<TShownPicture>(source);
        fSourcePane->SetPicture(picture);
    } else if (std::exchange(fSpectrumIsGray, gray) != gray) {
        fSourcePane->SetMessage("Working…");
        fSpectrumWork.Start(
            [source, gray](TWorker&) {
                return std::make_shared<TShownPicture>(std::make_shared<TIEBitmap>(IESpectrumPicture(*source, gray)));
            },
            [this](std::shared_ptr<TShownPicture> picture) {
                fSourcePane->SetPicture(std::move(picture));
                fSourcePane->setEnabled(true);
                StateChanged();
            });
    }
    fSourcePane->setEnabled(!fSpectrumWork.Running());
}

void TfPreviews::PlaceChanged(const TPanePlace& place)
{
    fSourcePane->SetPlace(place);
    fResultPane->SetPlace(place);
    fRenderer.PlaceChanged();
    StateChanged();
}

void TfPreviews::StateChanged()
{
    const TPreviewRenderer::TState state = fRenderer.State();
    fZoomLabel->setText(fWhenReady ? "Applying…" : QStringLiteral("%1 %").arg(qRound(fSourcePane->Geometry().Zoom())));
    const QSize shown = fResultPane->Geometry().ImageSize(); // of a draft only an estimate, where it is a new one
    const bool known =
        state == TPreviewRenderer::Ready || (state == TPreviewRenderer::Working && shown == SourceSize());
    fResultCaption->SetText(known ? Caption("Result", shown) : "Result");
    const TStep step = state == TPreviewRenderer::Working ? nullptr : std::exchange(fWhenReady, nullptr);
    const bool usable = !fWhenReady && (state != TPreviewRenderer::Failed || fLockCheckBox->isChecked());
    fButtons->button(QDialogButtonBox::Ok)->setEnabled(usable);
    if (QPushButton* apply = fButtons->button(QDialogButtonBox::Apply))
        apply->setEnabled(usable && !fJustKept);
    fPageStack->parentWidget()->setEnabled(!fWhenReady);
    setCursor(fWhenReady ? Qt::BusyCursor : Qt::ArrowCursor);
    if (step && state == TPreviewRenderer::Ready)
        (this->*step)();
}

// ---- The end

void TfPreviews::WhenReady(TStep step)
{
    ShowResult(true);
    fRenderer.Hurry();
    fWhenReady = step;
    StateChanged();
}

void TfPreviews::Record(const TIEEffectSubject& subject)
{
    const auto sizeOf = [](const TIEBitmap& picture) { return QSize(picture.Width(), picture.Height()); };
    if (fRenderer.Result())
        fRun.PictureMove *=
            Kind().PictureMove(fEffect, sizeOf(*subject.SourceFor(fEffect)), sizeOf(*fRenderer.Result()));
    fRun.Log += fEffect.Description(true);
    fRun.UndoCaption += (fRun.UndoCaption.isEmpty() ? "" : ", ") + fEffect.Description(false);
    fRun.ChangesProportions |= Kind().ChangesProportions;
}

// The result becomes the source, and the page starts afresh.
void TfPreviews::KeepResult()
{
    if (!fRenderer.Result())
        return;
    const std::shared_ptr<const TIEEffectSubject> before = fRun.Subject;
    try {
        fRun.Subject = before->After(fEffect, *fRenderer.Result());
    } catch (...) {
        return ShowWarning(this, windowTitle(), ReasonOf(std::current_exception()));
    }
    Record(*before);
    fRenderer.SetSubject(fRun.Subject);
    fSources.clear();
    fSpectrumIsGray.reset();
    for (const auto& [operation, page] : std::exchange(fPages, {})) // their ranges and histograms are the old source's
        delete page;
    fJustKept = std::exchange(fEffect, WithPagesOf({}, fEffect.Operation));
    if (const auto method = Kind().Method)
        fEffect.*method = (*fJustKept).*method;
    BringUpPage();
    ShowResult(true);
    fPageList->setFocus();
}

void TfPreviews::accept()
{
    if (fRun.NeedsResult && !fJustKept)
        WhenReady(&TfPreviews::Close);
    else
        Close();
}

void TfPreviews::done(int result)
{
    fWhenReady = nullptr;
    if (result == Accepted) {
        fRun.Effect = fJustKept.value_or(fEffect);
        fRun.Result = fJustKept ? nullptr : fRenderer.Result();
        fRun.Options &= ~prppDefaultLockPreview;
        fRun.Options |= fLockCheckBox->isChecked() ? prppDefaultLockPreview : 0;
        if (fRun.Result || !fRun.NeedsResult)
            Record(*fRun.Subject);
    }
    KeepGeometry();
    QDialog::done(result);
}
