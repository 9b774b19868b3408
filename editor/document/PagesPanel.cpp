// The strip's settings, and the controls beside the pages.
#include "editor/document/Pages.h"

#include "controls/commands/Messages.h"
#include "editor/document/MDIChild.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QPushButton>
#include <QScrollBar>
#include <QSpinBox>

namespace {

constexpr int ThumbStep = 10;

QSpinBox* MakeNumberBox(const char* name, int lowest, int highest, int step, int value)
{
    auto* box = new QSpinBox;
    box->setObjectName(name);
    box->setRange(lowest, highest);
    box->setSingleStep(step);
    box->setValue(value);
    return box;
}

QGroupBox* MakeGroup(const QString& title, int columns, std::initializer_list<QWidget*> controls)
{
    auto* group = new QGroupBox(title);
    auto* grid = new QGridLayout(group);
    for (QWidget* control : controls)
        grid->addWidget(control, grid->count() / columns, grid->count() % columns);
    return group;
}

} // namespace

TPages::TPages(TMDIChild& document)
    : fDocument(document)
    , fStrip(new TZidarUdMView)
    , fRightPanel(new QScrollArea)
{
    fStrip->setObjectName("ZidarUdMView1");
    fStrip->SetSelectionFrame(Qt::red, 3);
    fStrip->SetEmptyText(tr("No pages"));
    fStrip->OnGetTexts = [strip = fStrip](int index) {
        const QSize size = strip->ImageSize(index);
        return TFrameTexts { .Top = tr("Image %1").arg(index),
            .Info = QStringLiteral("%1 x %2").arg(size.width()).arg(size.height()) };
    };
    connect(fStrip, &TZidarUdMView::Progress, &document, [this](int percent) {
        if (fDocument.OnProgress && !fDocument.OnProgress(percent))
            fStrip->MIO().Abort();
    });
    connect(fStrip, &TZidarUdMView::ImageSelect, this,
        [this](int index) { RunGuarded(fDocument.window(), tr("Pages"), [&] { ZidarUdMView1ImageSelect(index); }); });

    auto* panel = new QWidget;
    auto* layout = new QVBoxLayout(panel);
    layout->addWidget(MakeDisplayGroup());
    layout->addWidget(MakeOptionsGroup());
    layout->addWidget(fEditingGroups = MakeEditingGroups());
    layout->addStretch();
    fRightPanel->setObjectName("RightPanel");
    fRightPanel->setWidget(panel);
    fRightPanel->setWidgetResizable(true);
    fRightPanel->setFrameShape(QFrame::NoFrame);
    fRightPanel->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    fRightPanel->setFixedWidth(panel->sizeHint().width() + fRightPanel->verticalScrollBar()->sizeHint().width());
}

QPushButton* TPages::MakeButton(const char* name, const QString& text, const std::function<void()>& run)
{
    auto* button = new QPushButton(text);
    button->setObjectName(name);
    connect(button, &QPushButton::clicked, this, [this, text, run] { RunGuarded(fDocument.window(), text, run); });
    return button;
}

QWidget* TPages::MakeDisplayGroup()
{
    fPlayButton = new QPushButton(QIcon::fromTheme("media-playback-start"), tr("Play"));
    fPlayButton->setObjectName("PlayButton");
    fPlayButton->setCheckable(true);
    connect(fPlayButton, &QPushButton::toggled, this, &TPages::PlayButtonClick);

    QSpinBox* columns = MakeNumberBox("ColumnsEdit", 1, 100, 1, 1);
    auto* automatic = new QCheckBox(tr("Auto"));
    automatic->setObjectName("AutoCheckBox");
    const auto arrange = [=, this] {
        columns->setEnabled(!automatic->isChecked());
        fStrip->SetGridWidth(automatic->isChecked() ? -1 : columns->value());
    };
    connect(columns, &QSpinBox::valueChanged, this, arrange);
    connect(automatic, &QCheckBox::toggled, this, arrange);
    automatic->setChecked(true);

    auto* group = new QGroupBox(tr("Display"));
    auto* lines = new QFormLayout(group);
    lines->addRow(fPlayButton);
    lines->addRow(tr("Grid Columns:"), columns);
    lines->addRow(QString(), automatic);
    return group;
}

QWidget* TPages::MakeOptionsGroup()
{
    QSpinBox* width = MakeNumberBox("ThumbWidthEdit", 100, 2400, ThumbStep, fStrip->ThumbWidth());
    QSpinBox* height = MakeNumberBox("ThumbHeightEdit", 100, 2400, ThumbStep, fStrip->ThumbHeight());
    connect(width, &QSpinBox::valueChanged, fStrip, &TZidarUdMView::SetThumbWidth);
    connect(height, &QSpinBox::valueChanged, fStrip, &TZidarUdMView::SetThumbHeight);
    connect(fStrip, &TZidarUdMView::KeyPress, this, [width, height](QChar key) {
        for (QSpinBox* box : { width, height })
            box->setValue(box->value() + ThumbStep * ((key == u'+') - (key == u'-')));
    });
    fFrameDelayEdit = MakeNumberBox("FrameDelayEdit", 0, 10000, 5, 0);
    connect(fFrameDelayEdit, &QSpinBox::valueChanged, this, &TPages::FrameDelayEditChange);

    auto* group = new QGroupBox(tr("Options"));
    auto* lines = new QFormLayout(group);
    lines->addRow(tr("Thumb Width:"), width);
    lines->addRow(tr("Thumb Height:"), height);
    lines->addRow(tr("Frame Delay (ms)"), fFrameDelayEdit);
    return group;
}

QWidget* TPages::MakeEditingGroups()
{
    fResizeAllFramesComboBox = new QComboBox;
    fResizeAllFramesComboBox->setObjectName("ResizeAllFramesComboBox");
    fResizeAllFramesComboBox->addItems({ tr("No Change"), tr("Canvas to Same as Selected") });

    QPushButton* add = MakeButton("AddPageButton", tr("Add Page"), [this] { AddPageButtonClick(); });
    add->setToolTip(tr("Adds an empty page before this one"));
    QPushButton* paste = MakeButton("PastePageButton", tr("Paste Page"), [this] { PastePageButtonClick(); });
    paste->setToolTip(tr("Puts the picture that was copied in place of this page"));

    auto* groups = new QWidget;
    auto* layout = new QVBoxLayout(groups);
    layout->setContentsMargins({});
    layout->addWidget(MakeGroup(tr("Visible Frame"), 2,
        { MakeButton("PreviousFrameButton", "<<", [this] { Step(-1); }),
            MakeButton("NextFrameButton", ">>", [this] { Step(1); }) }));
    layout->addWidget(MakeGroup(tr("Page"), 2,
        { add, MakeButton("DeletePageButton", tr("Delete Page"), [this] { DeletePageButtonClick(); }),
            MakeButton("CopyPageButton", tr("Copy Page"), [this] { CopyPageButtonClick(); }), paste,
            MakeButton("MoveUpButton", tr("Move Up"), [this] { MovePage(-1); }),
            MakeButton("MoveDownButton", tr("Move Down"), [this] { MovePage(1); }),
            MakeButton("UpdatePageButton", tr("Update Page"), [this] { TakeEdits(); }) }));
    layout->addWidget(MakeGroup(tr("Resize All Frames at Once"), 1,
        { fResizeAllFramesComboBox, MakeButton("ApplyButton", tr("Apply"), [this] { ApplyButtonClick(); }) }));
    return groups;
}
