#include "controls/dialogs/acquire/ScanDialog.h"

#include "controls/dialogs/acquire/AcquireBeside.h"
#include "controls/imageview/ImageView.h"
#include "controls/widgets/DecimalBox.h"
#include "controls/widgets/DialogButtons.h"
#include "platform/ColorText.h"
#include "platform/Failure.h"

#include <QComboBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QPageSize>
#include <QPainter>
#include <QPushButton>

namespace {

constexpr double MillimetresPerInch = 25.4;
constexpr int UsualResolution = 300, PreviewResolution = 75;
constexpr double BlankBedScale = 3; // pixels a millimetre, before there is a preview
constexpr QPageSize::PageSizeId Papers[] = { QPageSize::A3, QPageSize::A4, QPageSize::A5, QPageSize::A6,
    QPageSize::Letter, QPageSize::Legal };

template <class T, class TText> void Offer(QComboBox& list, QList<T> choices, const T& present, const TText& textOf)
{
    if (!choices.contains(present) && present != T())
        choices.prepend(present);
    list.clear();
    for (const T& choice : choices)
        list.addItem(textOf(choice), choice);
    list.setCurrentIndex(int(choices.indexOf(present)));
    list.setEnabled(choices.size() > 1);
}

} // namespace

TScanDialog::TScanDialog(QWidget* window, const TIEAcquireParams& params, bool onePage)
    : QDialog(window)
    , fParams(params)
    , fOnePage(onePage)
    , fOutcome(new QLabel)
{
    setObjectName("ScanDialog");
    setWindowTitle(tr("Scan with %1").arg(params.SelectedSource.Name));
    fOutcome->setWordWrap(true);
    auto* side = new QVBoxLayout;
    side->addWidget(fSettings = MakeSettings());
    side->addWidget(fArea = MakeArea());
    side->addWidget(fOutcome);
    side->addStretch();
    auto* layout = new QGridLayout(this);
    layout->addLayout(side, 0, 0);
    layout->addWidget(MakeBed(), 0, 1);
    layout->addLayout(MakeButtons(), 1, 0, 1, 2);
    layout->setColumnMinimumWidth(0, 320);
    layout->setColumnStretch(1, 1);
    resize(780, 520);

    if (fParams.Scan.Resolution == 0)
        fParams.Scan = { .Mode = "Color", .Resolution = UsualResolution };
    fWork.OnFailure = [this](const QString& reason) { SetReady(false, reason); };
    AskDevice();
}

QGroupBox* TScanDialog::MakeSettings()
{
    auto* group = new QGroupBox(tr("Settings"));
    auto* form = new QFormLayout(group);
    const auto add = [&]<class T>(const char* name, const QString& label, T TIEScanSettings::*setting) {
        auto* list = new QComboBox;
        list->setObjectName(name);
        form->addRow(label, list);
        connect(list, &QComboBox::activated, this, [=, this] {
            fParams.Scan.*setting = list->currentData().value<T>();
            AskDevice();
        });
        return list;
    };
    fFeed = add("Feed", tr("&Feed:"), &TIEScanSettings::Feed);
    fMode = add("Mode", tr("&Mode:"), &TIEScanSettings::Mode);
    fDepth = add("Depth", tr("&Depth:"), &TIEScanSettings::Depth);
    fResolution = add("Resolution", tr("&Resolution:"), &TIEScanSettings::Resolution);
    return group;
}

QGroupBox* TScanDialog::MakeArea()
{
    auto* group = new QGroupBox(tr("Area"));
    auto* grid = new QGridLayout(group);
    fPaper = new QComboBox;
    fPaper->setObjectName("Paper");
    fPaper->setPlaceholderText(tr("Custom"));
    grid->addWidget(fPaper, 0, 0, 1, 4);
    connect(fPaper, &QComboBox::activated, this, [this] { SetArea({ QPointF(), fPaper->currentData().toSizeF() }); });

    const QString labels[] = { tr("&Left:"), tr("&Top:"), tr("&Width:"), tr("&Height:") };
    for (int i = 0; i < 4; ++i) {
        auto* box = fEdges[size_t(i)] = new TDecimalBox;
        box->setDecimals(1);
        box->setSuffix(tr(" mm"));
        box->setKeyboardTracking(false);
        auto* label = new QLabel(labels[i]);
        label->setBuddy(box);
        grid->addWidget(label, 1 + i % 2, i / 2 * 2);
        grid->addWidget(box, 1 + i % 2, i / 2 * 2 + 1);
        connect(box, &QDoubleSpinBox::valueChanged, this, [this] {
            SetArea({ fEdges[0]->value(), fEdges[1]->value(), fEdges[2]->value(), fEdges[3]->value() });
        });
    }
    return group;
}

QWidget* TScanDialog::MakeBed()
{
    fBed = new TZidarUdView;
    fBed->setFrameShape(QFrame::StyledPanel);
    fBed->SetBackground(clBtnFace);
    fBed->SetMouseInteractGeneral(miSelect);
    fBed->MouseWheelParams.Action = iemwNone;
    connect(fBed, &TZidarUdView::SelectionChange, this, &TScanDialog::AreaMarked);
    connect(fBed, &TZidarUdView::DrawBackBuffer, this, [this](QPainter& painter) {
        painter.setPen(fBed->IsEmpty() ? palette().color(QPalette::PlaceholderText) : QColor(Qt::darkGray));
        painter.drawText(
            fBed->viewport()->rect().adjusted(60, 0, -60, 0), Qt::AlignCenter | Qt::TextWordWrap, fBedText);
    });
    return fBed;
}

QLayout* TScanDialog::MakeButtons()
{
    auto* other = new QPushButton(tr("&Other Device..."));
    other->setAutoDefault(false);
    connect(other, &QPushButton::clicked, this, [this] { done(OtherSource); });
    auto* buttons = MakeDialogButtons(*this, QDialogButtonBox::Cancel);
    fPreview = buttons->addButton(tr("&Preview"), QDialogButtonBox::ActionRole);
    fPreview->setObjectName("Preview");
    fScan = buttons->addButton(tr("&Scan"), QDialogButtonBox::AcceptRole);
    fScan->setObjectName("Scan");
    fScan->setIcon(QIcon::fromTheme("scanner"));
    buttons->button(QDialogButtonBox::Cancel)->setAutoDefault(false); // it gets the focus while all else is disabled
    connect(fPreview, &QPushButton::clicked, this, &TScanDialog::Preview);
    auto* row = new QHBoxLayout;
    row->addWidget(other);
    row->addWidget(buttons, 1);
    return row;
}

// ---- The device. It is open only while it is asked, so that the scan, and other programs, can have it.

void TScanDialog::AskDevice()
{
    QWidget* const focus = fSettings->isAncestorOf(focusWidget()) ? focusWidget() : fScan;
    SetReady(false, fBed->IsEmpty() ? tr("Asking the scanner...") : fBedText);
    fWork.Start(
        [params = fParams](TWorker& worker) {
            TIEFailure failure;
            TProgressRec progress(worker.StopFlag());
            progress.Failure = &failure;
            const std::unique_ptr<TIEScanner> scanner = IEOpenScanner(params, progress);
            if (!scanner)
                Fail(failure.Reason);
            return scanner->State;
        },
        [this, focus](const TIEScannerState& state) {
            ShowState(state);
            focus->setFocus();
        });
}

void TScanDialog::SetReady(bool ready, const QString& text)
{
    fSettings->setEnabled(ready);
    fArea->setEnabled(ready && !fState.Bed.isEmpty());
    fPreview->setEnabled(ready && !fState.UsesFeeder); // it would draw a sheet through
    fScan->setEnabled(ready);
    fBedText = text;
    fBed->viewport()->update();
}

void TScanDialog::ShowState(const TIEScannerState& state)
{
    const bool isOtherBed = fBed->IsEmpty() || state.Bed != fState.Bed || state.UsesFeeder != fState.UsesFeeder;
    fState = state;
    fParams.Scan = state.Settings;
    Offer(*fFeed, state.Feeds, state.Settings.Feed, std::identity());
    Offer(*fMode, state.Modes, state.Settings.Mode, std::identity());
    Offer(*fDepth, state.Depths, state.Settings.Depth, [](int bits) { return tr("%1-bit").arg(bits); });
    Offer(*fResolution, state.Resolutions, state.Settings.Resolution, [](int dpi) { return tr("%1 dpi").arg(dpi); });

    fPaper->clear();
    fPaper->addItem(tr("Everything"), state.Bed);
    for (const QPageSize::PageSizeId id : Papers)
        if (const QSizeF size = QPageSize::size(id, QPageSize::Millimeter);
            size.width() < state.Bed.width() + 1 && size.height() < state.Bed.height() + 1)
            fPaper->addItem(QPageSize::name(id), size.boundedTo(state.Bed));

    if (isOtherBed) {
        const QSize blank = (state.Bed * BlankBedScale).toSize();
        (void)fBed->CurrentBitmap().Allocate(blank.width(), blank.height(), ie24RGB, clWhite); // or stays empty
        fBed->Update();
        fBed->Fit();
        fBedText = state.UsesFeeder ? tr("The feeder's pages have no preview.")
                                    : tr("Press Preview to see the page, and drag to mark an area.");
    }
    SetReady(true, fBedText);
    SetArea(state.Settings.Area);
}

void TScanDialog::Preview()
{
    TIEAcquireParams quick = fParams;
    quick.Scan.Area = {};
    quick.Scan.Resolution = PreviewResolution;
    std::atomic<bool> aborting = false;
    TIEFailure failure;
    TProgressRec progress(aborting);
    progress.Failure = &failure;
    AcquirerBeside(this)(quick, true, progress, [this](TIEBitmap&& page) {
        fBedText.clear();
        fBed->CurrentBitmap() = std::move(page);
        fBed->Update();
        fBed->Fit();
        SetArea(fParams.Scan.Area);
    });
    fScan->setFocus();
    ShowAcquireFailure(this, failure.Reason);
}

// ---- The area, in three forms: a paper size, four numbers, and the mark on the bed

void TScanDialog::SetArea(const QRectF& area, const QObject* from)
{
    const QRectF bed(QPointF(), fState.Bed);
    const QRectF shown = area.intersects(bed) ? area & bed : bed;
    fParams.Scan.Area = shown == bed ? QRectF() : shown;

    const double values[] = { shown.x(), shown.y(), shown.width(), shown.height() };
    for (size_t i = 0; i < fEdges.size(); ++i) {
        const QSignalBlocker quiet(fEdges[i]);
        const double whole = i % 2 ? bed.height() : bed.width();
        fEdges[i]->setRange(i < 2 ? 0 : 1, i < 2 ? whole - 1 : whole);
        fEdges[i]->setValue(values[i]);
    }
    fPaper->setCurrentIndex(shown.topLeft().isNull() ? fPaper->findData(shown.size()) : -1);
    if (from != fBed && !bed.isEmpty()) {
        const QSignalBlocker quiet(fBed);
        const double scale = fBed->CurrentBitmap().Width() / bed.width();
        const QRect mark = QRectF(shown.topLeft() * scale, shown.size() * scale).toRect();
        shown == bed ? fBed->Deselect() : fBed->Select(mark.left(), mark.top(), mark.right(), mark.bottom());
    }
    ShowOutcome();
}

void TScanDialog::AreaMarked()
{
    if (fBed->IsEmpty() || !fArea->isEnabled())
        return;
    const double scale = fState.Bed.width() / fBed->CurrentBitmap().Width();
    const QRectF mark(
        QPointF(fBed->SelX1(), fBed->SelY1()) * scale, QPointF(fBed->SelX2() + 1, fBed->SelY2() + 1) * scale);
    SetArea(fBed->Selected() ? mark : QRectF(), fBed);
}

void TScanDialog::ShowOutcome()
{
    const QSizeF area = fParams.Scan.Area.isEmpty() ? fState.Bed : fParams.Scan.Area.size();
    const QSize pixels = (area * fParams.Scan.Resolution / MillimetresPerInch).toSize();
    QStringList lines;
    if (!pixels.isEmpty())
        lines += tr("About %1 x %2 pixels.").arg(pixels.width()).arg(pixels.height());
    if (fState.UsesFeeder)
        lines += fOnePage ? tr("One page is scanned.") : tr("All pages in the feeder are scanned.");
    fOutcome->setText(lines.join('\n'));
}
