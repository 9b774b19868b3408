#include "viewer/compare/CompareForm.h"

#include "controls/commands/Messages.h"
#include "controls/curves/HistogramBox.h"
#include "controls/imageview/ImageView.h"
#include "controls/widgets/ProgressWindow.h"
#include "imaging/processing/analysis/Compare.h"
#include "imaging/processing/engine/Proc.h"
#include "suite/application/OwnedWindow.h"
#include "suite/launch/Help.h"
#include "viewer/compare/SamePictures.h"
#include "viewer/options/Options.h"

#include <QGridLayout>
#include <QLabel>
#include <QScreen>
#include <QSlider>
#include <QToolBar>

namespace {

const QString NoResult = QStringLiteral("----------");

QString RangeText(const TIEImageEquality::TRange& range, const char* format = "%-4.2f")
{
    if (range.Min > range.Max) // nothing was measured
        return NoResult;
    return QObject::tr("%1 (min) , %2 (max)")
        .arg(QString::asprintf(format, range.Min), QString::asprintf(format, range.Max));
}

auto ReaderOf(const QString& fileA, const QString& fileB)
{
    return [=, upright = bool(Options().Preview.RotatebyEXIFOrientation)](TWorker& worker) {
        return std::array { TCompareSide::Read(fileA, upright, worker), TCompareSide::Read(fileB, upright, worker) };
    };
}

} // namespace

TCompareForm1::TCompareForm1(QWidget* owner)
    : QDialog(owner, Qt::Window)
    , fCommands(*this)
    , fSides { new TCompareSide(fCommands, 1), new TCompareSide(fCommands, 2) }
{
    setObjectName("CompareForm1");
    setWindowTitle(tr("Compare"));
    setModal(true);
    setMinimumSize(QSize(800, 600).boundedTo(screen()->availableSize() * 0.9));
    resize(owner->size());
    MakeCommands();
    MakeZoomSlider();
    MakeHistogramMenu();

    QToolBar* bar = MakeToolBar("ToolBar1", tr("Compare"));
    bar->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    fCommands.Fill(*bar,
        { "RotateCWButton", "RotateCCWButton", "", "GaugeBar1", "", "ViewImage1", "ViewImage2", "ViewBothImages", "",
            "ViewHistograms", "", "CloseButton" });
    auto* sides = new QHBoxLayout;
    sides->setSpacing(4);
    for (TCompareSide* side : fSides)
        sides->addWidget(side, 1);
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(bar);
    layout->addLayout(sides, 1);
    layout->addLayout(MakeResults());
    for (TCompareSide* side : fSides)
        connect(side, &TCompareSide::FolderChanged, this, &TCompareForm1::FollowFiles, Qt::QueuedConnection);
}

TCompareForm1& GetCompareForm(QWidget& owner)
{
    return OwnedWindow<TCompareForm1>(owner);
}

void TCompareForm1::MakeCommands()
{
    const auto sides = [this](const char* name, const QString& text, bool a, bool b) {
        return TCommand { name, text, "", {}, [=, this] { ShowSides(a, b); }, Always,
            [=, this] { return fSides[0]->isHidden() != a && fSides[1]->isHidden() != b; } };
    };
    fCommands.Add({
        { "RotateCWButton", tr("Rotate CW"), "object-rotate-right", { Qt::CTRL | Qt::Key_Period },
            [this] { Rotate(270); } },
        { "RotateCCWButton", tr("Rotate CCW"), "object-rotate-left", { Qt::CTRL | Qt::Key_Comma },
            [this] { Rotate(90); } },
        sides("ViewImage1", "1", true, false),
        sides("ViewImage2", "2", false, true),
        sides("ViewBothImages", tr("Both"), true, true),
        { "ViewHistograms", tr("Histogram"), "view-object-histogram-linear", {}, [this] { ViewHistogramsClick(); },
            Always, [this] { return fHistograms; } },
        { "CloseButton", tr("&Close"), "window-close", { Qt::Key_Escape }, [this] { reject(); } },
    });
    AddHelpCommand(fCommands);
}

void TCompareForm1::MakeZoomSlider()
{
    fZoomSlider = new QSlider(Qt::Horizontal);
    fZoomSlider->setRange(5, 1600);
    fZoomSlider->setValue(100);
    fZoomSlider->setPageStep(20);
    fZoomSlider->setFixedWidth(180);
    fZoomSlider->setToolTip(tr("Zoom"));
    fCommands.AddWidget("GaugeBar1", *fZoomSlider);
    const auto zoomBoth = [this](int percent) {
        for (TCompareSide* side : fSides)
            side->View().SetZoom(percent);
    };
    connect(fZoomSlider, &QSlider::valueChanged, this, zoomBoth);
    for (TCompareSide* side : fSides)
        connect(&side->View(), &TZidarUdView::ViewChange, this, [this, side] {
            const QSignalBlocker blocker(fZoomSlider); // a fitted zoom may be beyond its range
            const int percent = int(std::lround(side->View().Zoom()));
            fZoomSlider->setValue(percent);
            fZoomSlider->setToolTip(tr("Zoom: %1 %").arg(percent));
        });

    TCommandNames presets;
    for (const int percent : { 25, 33, 50, 100, 200, 300, 400, 600, 800, 1200, 1600 }) {
        presets += 'N' + QByteArray::number(percent) + '1';
        fCommands.Add({ presets.back(), QString::number(percent), "", {}, [=, this] {
                           fZoomSlider->setValue(percent);
                           zoomBoth(percent); // the slider may have stood there
                       } });
    }
    fCommands.AddMenu({ "ZoomPopupMenu1", {}, "", presets });
    fCommands.SetPopupMenu(*fZoomSlider, "ZoomPopupMenu1");
}

void TCompareForm1::MakeHistogramMenu()
{
    THistogramBox *a = &fSides[0]->Histogram(), *b = &fSides[1]->Histogram();
    const auto channel = [&](const char* name, const QString& text, THistogramKind kind) {
        fCommands.Add({ name, text, "", {}, [=] { a->SetHistogramKind(kind), b->SetHistogramKind(kind); }, Always,
            [=] { return a->HistogramKind() == kind; }, Always, {}, "Channel" });
        return name;
    };
    const auto style = [&](const char* name, const QString& text, THistogramStyle look) {
        fCommands.Add({ name, text, "", {}, [=] { a->SetHistogramStyle(look), b->SetHistogramStyle(look); }, Always,
            [=] { return a->HistogramStyle() == look; }, Always, {}, "Style" });
        return name;
    };
    fCommands.AddMenu({ "Channel1", tr("Channel"), "",
        { channel("ChannelRGBGray1", tr("RGB (Gray)"), hkGray), channel("ChannelRed1", tr("Red"), hkRed),
            channel("ChannelGreen1", tr("Green"), hkGreen), channel("ChannelBlue1", tr("Blue"), hkBlue),
            channel("ChannelAll1", tr("All"), AllHistogramChannels) } });
    fCommands.AddMenu({ "Style1", tr("Style"), "",
        { style("StyleBars1", tr("Bars"), hsBars), style("StyleLines1", tr("Lines"), hsLines) } });
    fCommands.AddMenu({ "HistogramPopupMenu1", {}, "", { "Channel1", "Style1" } });
    for (THistogramBox* box : { a, b })
        fCommands.SetPopupMenu(*box, "HistogramPopupMenu1");
}

QLayout* TCompareForm1::MakeResults()
{
    constexpr int Rows = 4;
    auto* grid = new QGridLayout;
    grid->setContentsMargins(8, 6, 8, 8);
    grid->setHorizontalSpacing(12);
    grid->setVerticalSpacing(2);
    for (const QString& caption :
        { tr("Peak signal to noise ratio:"), tr("Mean squared error:"), tr("Root mean squared error:"),
            tr("Peak absolute error:"), tr("Mean absolute error:"), tr("Match:"), tr("Equality:") }) {
        const int index = int(fResults.size()), column = index / Rows * 2;
        QLabel* value = fResults.emplace_back(new QLabel(NoResult));
        value->setObjectName(QStringLiteral("Label%1").arg(4 + 2 * index));
        grid->addWidget(new QLabel(caption), index % Rows, column);
        grid->addWidget(value, index % Rows, column + 1);
        grid->setColumnStretch(column + 1, 1);
    }
    return grid;
}

// ---- Showing

void TCompareForm1::Open(const QString& fileA, const QString& fileB, bool maximized)
{
    std::array<TCompareSide::TPicture, 2> pictures;
    const auto read = [&, read = ReaderOf(fileA, fileB)](TWorker& worker) { pictures = read(worker); };
    if (!WaitWithProgress(parentWidget(), tr("Loading"), read))
        return;
    fTurned = 0;
    if (const QStringList failures = ShowPictures(pictures); !failures.isEmpty()) {
        reject();
        return ShowFailures(
            parentWidget(), windowTitle(), tr("Only pictures that can be read can be compared."), failures);
    }
    ShowSides(true, true);
    maximized ? showMaximized() : show();
}

QStringList TCompareForm1::ShowPictures(const std::array<TCompareSide::TPicture, 2>& pictures)
{
    const THourglass hourglass;
    QStringList failures = { fSides[0]->Show(pictures[0]), fSides[1]->Show(pictures[1]) };
    failures.removeAll(QString());
    fMatching.Abandon();
    if (failures.isEmpty())
        Compare();
    else // perhaps one is still being written
        for (QLabel* result : fResults)
            result->setText(NoResult);
    for (TCompareSide* side : fSides)
        side->ShowHistogram(fHistograms);
    return failures;
}

void TCompareForm1::FollowFiles()
{
    MovedFiles().Tell({}); // what is known by now: else another file may have the name
    if (isVisible() && !fReading.Running() && std::ranges::any_of(fSides, &TCompareSide::IsOutdated))
        ReadAgain();
}

// Both, since the second has the size of the first. They stay turned, zoomed and in their places.
void TCompareForm1::ReadAgain()
{
    fMatching.Abandon();
    const auto show = [this](std::array<TCompareSide::TPicture, 2> pictures) {
        MovedFiles().Tell({});
        for (size_t i = 0; i < pictures.size(); ++i)
            if (TPictureFile& file = pictures[i].File; file.Find() && file.Path() != fSides[i]->Path())
                return ReadAgain(); // another one had the name
        std::vector<std::function<void()>> places;
        for (TCompareSide* side : fSides)
            if (TZidarUdView& view = side->View(); !view.IsFitted())
                places.push_back([&view, zoom = view.Zoom(), middle = view.VisibleRect().center()] {
                    view.SetZoom(zoom);
                    view.CenterOn(middle);
                });
        (void)ShowPictures(pictures);
        if (fTurned != 0)
            Turn(fTurned);
        for (const auto& place : places)
            place();
    };
    fReading.Start(ReaderOf(fSides[0]->Path(), fSides[1]->Path()), show);
}

void TCompareForm1::done(int result)
{
    fReading.Abandon();
    fMatching.Abandon();
    for (TCompareSide* side : fSides)
        side->Clear();
    QDialog::done(result);
}

void TCompareForm1::resizeEvent(QResizeEvent* event)
{
    QDialog::resizeEvent(event);
    ShowSides(true, true);
}

void TCompareForm1::Compare()
{
    TZidarUdView &viewA = fSides[0]->View(), &viewB = fSides[1]->View();
    const QSize size = viewA.BitmapRect().size(), ownSize = viewB.BitmapRect().size();
    TIEBitmap measured;
    if (size != ownSize) { // it keeps its shape where it is seen, and one zoom shows the same of both
        viewB.Proc().ResampleTo(measured, size.width(), size.height(), rfNone);
        const QSize shown = ownSize.scaled(size, Qt::KeepAspectRatio).expandedTo({ 1, 1 });
        viewB.Proc().Resample(shown.width(), shown.height(), rfFastLinear);
        viewB.Fit();
    }
    const TIEBitmap &a = viewA.CurrentBitmap(), &b = measured.IsEmpty() ? viewB.CurrentBitmap() : measured;
    const TIEImageEquality equality = IEComputeImageEquality(a, b);
    const double percent = 100 * IECompareImages(a, b, { .CheckAlpha = true });
    const auto showMatch = [this, percent](const QString& match) { // only what is the same in all is 100 %
        fResults[5]->setText(match);
        fResults[6]->setText(QString::asprintf("%-4.1f %%", std::min(percent, match == tr("Yes") ? 100 : 99.9)));
    };
    const QString texts[] = { RangeText(equality.PSNR), RangeText(equality.MSE), RangeText(equality.RMSE),
        RangeText(equality.PAE, "%.15g"), RangeText(equality.MAE) };
    for (size_t i = 0; i < std::size(texts); ++i)
        fResults[i]->setText(texts[i]);
    if (equality.Equal && fSides[0]->FileSize() == fSides[1]->FileSize())
        MatchFiles(showMatch);
    else
        showMatch(tr("No"));
}

// What is shown is the same. The rest of the files may not be.
void TCompareForm1::MatchFiles(const std::function<void(const QString& match)>& show)
{
    constexpr int Moment = 500; // milliseconds in which most are compared
    show(tr("Comparing…"));
    const auto compare = [files = std::array { fSides[0]->File(), fSides[1]->File() },
                             upright = bool(Options().Preview.RotatebyEXIFOrientation)](
                             TWorker& worker) mutable -> std::optional<bool> {
        for (;;) {
            const std::array paths { files[0].Path(), files[1].Path() };
            const bool isSame = HoldSamePictures(paths[0], paths[1], upright, worker);
            if (std::ranges::all_of(files, &TPictureFile::IsUntouched))
                return isSame;
            const bool areFound = files[0].Find() && files[1].Find();
            if (!areFound || paths == std::array { files[0].Path(), files[1].Path() })
                return std::nullopt; // else they have only got other names
        }
    };
    fMatching.Start(compare, [show](std::optional<bool> isSame) {
        show(!isSame ? NoResult : *isSame ? tr("Yes") : tr("No"));
    });
    fMatching.Finish(Moment);
}

// ---- Commands

void TCompareForm1::ShowSides(bool a, bool b)
{
    fSides[0]->setVisible(a);
    fSides[1]->setVisible(b);
    fCommands.Update();
}

void TCompareForm1::ViewHistogramsClick()
{
    const THourglass hourglass;
    fHistograms = !fHistograms;
    for (TCompareSide* side : fSides)
        side->ShowHistogram(fHistograms);
}

void TCompareForm1::Rotate(int degrees)
{
    fTurned = (fTurned + degrees) % 360;
    Turn(degrees);
}

void TCompareForm1::Turn(int degrees)
{
    const THourglass hourglass;
    for (TCompareSide* side : fSides)
        side->Turn(degrees);
}
