#include "viewer/frames/MultipageviewForm.h"

#include "controls/commands/Messages.h"
#include "viewer/options/Options.h"

#include <QCheckBox>
#include <QFileInfo>
#include <QFormLayout>
#include <QGroupBox>
#include <QPushButton>
#include <QSpinBox>

namespace {

template <class TControl> TControl* Named(TControl* control, const char* name, const QString& hint = {})
{
    control->setObjectName(name);
    control->setToolTip(hint);
    return control;
}

QSpinBox* MakeNumber(const char* name, int least, int most, int value)
{
    auto* box = Named(new QSpinBox, name);
    box->setRange(least, most);
    box->setValue(value);
    return box;
}

} // namespace

TMultipageviewForm1::TMultipageviewForm1(QMainWindow& owner, const TPictureOptions& options)
    : TToolWindow(owner, tr("Multipage View"))
    , fOptions(options)
    , fGrid(Named(new TZidarUdMView, "ZidarUdMView1"))
{
    setObjectName("MultipageviewForm1");
    fGrid->SetTextBackground(QColor(255, 255, 232));
    fGrid->setMinimumHeight(160);
    fGrid->OnGetTexts = [this](int index) {
        const QSize size = fGrid->ImageSize(index);
        return TFrameTexts { .Top = tr("Image %1").arg(index),
            .Info = QStringLiteral("%1 x %2").arg(size.width()).arg(size.height()),
            .Bottom = OneLine(QFileInfo(Path()).fileName()) };
    };

    auto* closeButton = Named(new QPushButton(tr("&Close")), "CloseButton", tr("Close Multipage View Window"));
    auto* controls = new QGridLayout;
    controls->setContentsMargins(6, 0, 6, 6);
    controls->addWidget(MakeDisplayGroup(), 0, 0);
    controls->addWidget(MakeOptionsGroup(), 0, 1);
    controls->addWidget(MakeFrameGroup(), 1, 0);
    controls->addWidget(closeButton, 1, 1, Qt::AlignRight | Qt::AlignBottom);
    auto* content = new QWidget;
    auto* layout = new QVBoxLayout(content);
    layout->setContentsMargins({});
    layout->addWidget(fGrid, 1);
    layout->addLayout(controls);
    setWidget(content);

    connect(closeButton, &QPushButton::clicked, this, &QWidget::close);
    connect(fGrid, &TZidarUdMView::ImageSelect, this, &TMultipageviewForm1::FrameChosen);
    connect(fGrid, &TZidarUdMView::KeyPress, this, [this](QChar key) {
        const int step = key == '+' ? 10 : key == '-' ? -10 : 0;
        for (QSpinBox* box : { fThumbWidth, fThumbHeight })
            box->setValue(box->value() + step);
    });
    connect(this, &TToolWindow::Closed, this, [this] {
        fReading.Abandon();
        fPlay->setChecked(false);
        fGrid->Clear();
        fFile = {};
    });
    const auto loadAgain = [this] {
        if (!fGrid->IEMBitmap().IsEmpty())
            Load(Path());
    };
    options.RotatebyEXIFOrientation.Watch(this, loadAgain);
    Options().General.UseColorManagementSystem.Watch(this, loadAgain);
    connect(&MovedFiles(), &TMovedFiles::Moved, this, [this](const TFileMoves& moves) {
        if (fFile.Follow(moves))
            fGrid->Update();
    });
}

QWidget* TMultipageviewForm1::MakeDisplayGroup()
{
    fColumns = Named(MakeNumber("", 0, 100, 1), "ColumnsEdit", tr("Choose Grid Column Count"));
    fAuto = Named(new QCheckBox(tr("Auto")), "AutoCheckBox", tr("Choose Automatically Grid Column Count"));
    fPlay = Named(new QPushButton(tr("Play")), "PlayButton", tr("Plays Animation"));
    fPlay->setCheckable(true);
    connect(fColumns, &QSpinBox::valueChanged, this, &TMultipageviewForm1::ApplyColumns);
    connect(fAuto, &QCheckBox::toggled, this, &TMultipageviewForm1::ApplyColumns);
    connect(fPlay, &QPushButton::toggled, fGrid, &TZidarUdMView::SetPlaying);
    fAuto->setChecked(true);

    auto* group = new QGroupBox(tr(" Display "));
    auto* layout = new QFormLayout(group);
    layout->addRow(tr("Grid Columns:"), fColumns);
    layout->addRow(fAuto, fPlay);
    return group;
}

QWidget* TMultipageviewForm1::MakeOptionsGroup()
{
    fThumbWidth = MakeNumber("ThumbWidthEdit", 100, 2400, fGrid->ThumbWidth());
    fThumbHeight = MakeNumber("ThumbHeightEdit", 100, 2400, fGrid->ThumbHeight());
    connect(fThumbWidth, &QSpinBox::valueChanged, fGrid, &TZidarUdMView::SetThumbWidth);
    connect(fThumbHeight, &QSpinBox::valueChanged, fGrid, &TZidarUdMView::SetThumbHeight);

    auto* group = new QGroupBox(tr(" Options "));
    auto* layout = new QFormLayout(group);
    layout->addRow(tr("Thumb Width"), fThumbWidth);
    layout->addRow(tr("Thumb Height"), fThumbHeight);
    return group;
}

QWidget* TMultipageviewForm1::MakeFrameGroup()
{
    auto* group = new QGroupBox(tr("Visible Frame"));
    auto* layout = new QHBoxLayout(group);
    const auto add = [&](const char* name, const char* icon, const QString& hint, int direction) {
        auto* button = Named(new QPushButton(QIcon::fromTheme(icon), {}), name, hint);
        connect(button, &QPushButton::clicked, this, [this, direction] { Seek(direction); });
        layout->addWidget(button);
    };
    add("PreviousFrameButton", "go-previous", tr("Previous Frame"), -1);
    add("NextFrameButton", "go-next", tr("Next Frame"), 1);
    return group;
}

void TMultipageviewForm1::ApplyColumns()
{
    fColumns->setEnabled(!fAuto->isChecked());
    fGrid->SetGridWidth(fAuto->isChecked() ? -1 : fColumns->value());
}

// Of a damaged file, the frames that could be read are shown. Beside the window: the frames of an animation build on
// those before them, and a file may have very many pages.
void TMultipageviewForm1::Load(const QString& path)
{
    constexpr int Moment = 100; // milliseconds that are waited for, so that a short one doesn't flicker
    fPlay->setChecked(false);
    if (path != Path())
        fChosen = 0;
    else if (!IsReading())
        fChosen = fGrid->SelectedImage();
    fFile = TPictureFile(path);
    fGrid->Clear();
    fGrid->SetEmptyText(tr("Reading the frames…"));
    fReading.OnFailure = [this](const QString&) { ShowFrames(); };
    fReading.Start(
        [path, upright = bool(fOptions.RotatebyEXIFOrientation)](TWorker& worker) {
            TIEMultiBitmap frames;
            TZidarUdMIO io(frames);
            io.LoadsOnDemand = true;
            io.EnableAdjustOrientation = upright;
            io.AutoAdjustDPI = true;
            io.OnProgress = [&](int) {
                if (worker.Stopped())
                    io.Abort();
            };
            io.LoadFromFileAuto(path);
            return frames;
        },
        [this](TIEMultiBitmap frames) {
            fGrid->IEMBitmap() = std::move(frames);
            fGrid->Update();
            ShowFrames();
        });
    fReading.Finish(Moment);
}

void TMultipageviewForm1::ShowFrames()
{
    fGrid->SetEmptyText(tr("The frames of this file can't be read."));
    fGrid->SetSelectedImage(std::clamp(fChosen, 0, std::max(0, fGrid->ImageCount() - 1)));
    fGrid->SetPlaying(fPlay->isChecked());
}

bool TMultipageviewForm1::Shows(const QString& path) const
{
    return path == Path() && fFile.IsUntouched();
}

void TMultipageviewForm1::Seek(int direction)
{
    fGrid->SelectSeek(direction < 0 ? iskLeft : iskRight);
    Q_EMIT FrameChosen();
}
