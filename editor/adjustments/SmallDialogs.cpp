#include "editor/adjustments/SmallDialogs.h"

#include "controls/commands/InnerLoop.h"
#include "controls/curves/HistogramBox.h"
#include "editor/dialogs/EditorDialog.h"
#include "editor/document/Frame.h"
#include "suite/application/OwnedWindow.h"

#include <QMainWindow>
#include <QPushButton>
#include <QSpinBox>

namespace {

struct TSoftShadowsForm : TEditorDialog
{
    explicit TSoftShadowsForm(QWidget* window)
        : TEditorDialog(window, tr("Soft Shadows"))
    {
        AddGroup({}).Add(Radius, OffsetX, OffsetY);
        AddButtons(tr("&Apply"));
    }

    TNumberOption Radius { &fValues, "RadiusEdit", tr("Radius:"), 3, { 1, 100 } };
    TNumberOption OffsetX { &fValues, "HorizOffSetEdit", tr("Horiz Offset:"), 3, { -30, 30 } };
    TNumberOption OffsetY { &fValues, "VertOffsetEdit", tr("Vert Offset:"), 3, { -30, 30 } };
};

void SoftShadows1Click(TEditorFrame& frame)
{
    if (auto& form = OwnedWindow<TSoftShadowsForm>(frame.Window()); WaitForAnswer(form))
        frame.Edit(form.windowTitle(),
            [&form](TZidarUdProc& proc) { proc.AddSoftShadow(form.Radius, form.OffsetX, form.OffsetY, true); });
}

struct TfConvBW : TEditorDialog
{
    explicit TfConvBW(QWidget* window)
        : TEditorDialog(window, tr("Convert to Black/White"))
    {
        fColumn.addWidget(MakeRadioGroup(IsOrdered, 2));
        QSpinBox* field = MakeControl(Threshold);
        Auto->setObjectName("ThresholdvalueButton");
        Auto->setToolTip(tr("Automatic Threshold Value"));
        Auto->setCheckable(true);
        Auto->setAutoDefault(false);
        connect(Auto, &QPushButton::toggled, field, &QWidget::setDisabled);
        TOptionBox& group = AddGroup(tr(" Threshold parameters "));
        group.AddLine(Threshold.Caption, { field, Auto });
        IsOrdered.Watch(this, [&] { group.setDisabled(IsOrdered); });
        AddButtons();
    }

    TListOption IsOrdered { &fValues, "DitheringRadioGroup", tr(" Dithering "), 0, { tr("Threshold"), tr("Ordered") },
        { .Hint = tr("Dithering ") } };
    TNumberOption Threshold { &fValues, "ThresholdvalueEdit", tr("Threshold value"), 128, { 0, 255 } };
    QPushButton* const Auto = new QPushButton(tr("Auto"));
};

void ConverttoBW1Click(TEditorFrame& frame)
{
    auto& form = OwnedWindow<TfConvBW>(frame.Window());
    if (!WaitForAnswer(form))
        return;
    const int threshold = form.Auto->isChecked() ? -1 : form.Threshold.Value();
    if (form.IsOrdered)
        frame.Edit("Convert To BW (Ordered)", [](TZidarUdProc& proc) { proc.ConvertToBWOrdered(); });
    else
        frame.Edit("Convert To BW (Threshold): " + (threshold < 0 ? "Auto" : QString::number(threshold)),
            [=](TZidarUdProc& proc) { proc.ConvertToBWThreshold(threshold); });
}

struct TfHistogram : TEditorDialog
{
    explicit TfHistogram(QWidget* window)
        : TEditorDialog(window, tr("Histogram"))
    {
        fColumn.addWidget(Pane, 1);
        AddButtons(tr("&Close"), {});
        resize(560, 340);
    }

    THistogramPane* const Pane = new THistogramPane;
};

void Histogram1Click(TEditorFrame& frame)
{
    auto& form = OwnedWindow<TfHistogram>(frame.Window());
    form.Pane->Reset();
    form.Pane->Box().SetBitmap(frame.View().CurrentBitmap());
    WaitForAnswer(form);
}

} // namespace

void AddSmallDialogCommands(TEditorFrame& frame)
{
    frame.Commands().Add({
        { "SoftShadows1", QObject::tr("Soft Shadows"), "", {}, [&frame] { SoftShadows1Click(frame); },
            frame.HasDocument },
        { "ConverttoBW1", QObject::tr("Convert to BW"), "", { Qt::CTRL | Qt::Key_W },
            [&frame] { ConverttoBW1Click(frame); }, frame.HasDocument },
        { "Histogram1", QObject::tr("&Histogram"), "view-object-histogram-linear", { Qt::CTRL | Qt::Key_H },
            [&frame] { Histogram1Click(frame); }, frame.HasDocument },
    });
}
