#include "editor/adjustments/Curves.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/curves/ColorCurveControl.h"
#include "editor/dialogs/EditorDialog.h"
#include "editor/document/Frame.h"
#include "suite/application/OwnedWindow.h"
#include "suite/launch/Launchers.h"

#include <QComboBox>
#include <QDir>
#include <QMainWindow>
#include <QPushButton>
#include <QSplitter>

namespace {

class TFormCurves : public TEditorDialog
{
public:
    explicit TFormCurves(QWidget* window)
        : TEditorDialog(window, tr("Curves"))
    {
        auto* preview = new TPreview({ 360, 300 });
        Curve->setObjectName("IEColorCurve1");
        Curve->setMinimumSize(220, 220);
        Curve->SetPreviewZidarUdView(preview);
        auto* panel = new QWidget;
        panel->setObjectName("ToolPanel");
        auto* tools = new QVBoxLayout(panel);
        tools->setContentsMargins({});
        TOptionBox& curves = AddGroup({}, tools);
        curves.AddLine(tr("Preset:"), { fPresets });
        curves.Add(fChannel);
        tools->addWidget(Curve, 1);
        auto* resets = new QHBoxLayout;
        resets->addWidget(
            MakeButton("ResetButton", tr("Reset Channel"), [this] { Curve->ResetChannelCurve(Curve->Channel()); }));
        resets->addWidget(MakeButton("ResetAllButton", tr("Reset All"), [this] {
            Curve->ResetAllCurves();
            fPresets->setCurrentIndex(-1);
        }));
        tools->addLayout(resets);
        TOptionBox& options = AddGroup(tr("Options:"), tools);
        options.AddLine({}, { MakeControl(fGuidelines), MakeControl(fCursorSight) });
        options.AddLine({}, { MakeControl(fCircularPoints), MakeControl(fSmallPoints) });
        auto* splitter = new QSplitter;
        splitter->setChildrenCollapsible(false);
        splitter->addWidget(preview);
        splitter->addWidget(panel);
        splitter->setStretchFactor(0, 1);
        splitter->setSizes({ 580, 320 });
        fColumn.addWidget(splitter, 1);
        AddButtons(tr("Ok"));

        FillCurvePresets();
        fValues.Watch(this, [this] { ApplyOptions(); });
        resize(920, 530);
    }

    TIEColorCurve* const Curve = new TIEColorCurve;

private:
    void FillCurvePresets()
    {
        fPresets->setObjectName("PresetComboBox");
        fPresets->setPlaceholderText(tr("None"));
        fPresets->setMaxVisibleItems(20);
        for (const QFileInfo& file : QDir(ProgramPath("Curves"), "*.acv").entryInfoList(QDir::Files | QDir::Hidden))
            fPresets->addItem(file.completeBaseName(), file.filePath());
        fPresets->setCurrentIndex(-1);
        connect(fPresets, &QComboBox::activated, this, [this] {
            RunGuarded(this, tr("Preset"), [this] { Curve->LoadCurveFromFile(fPresets->currentData().toString()); });
        });
    }
    void ApplyOptions()
    {
        Curve->SetChannel(TIECurveChannel(fChannel.Value()));
        Curve->SetDisplayOptions(uint8_t((Curve->DisplayOptions() & ~(coGuidelines | coCursorSight))
            | (fGuidelines ? coGuidelines : 0) | (fCursorSight ? coCursorSight : 0)));
        Curve->PointShape = fCircularPoints ? iesEllipse : iesRectangle;
        Curve->PointSize = fSmallPoints ? 4 : 8;
        Curve->PointFill = fSmallPoints ? IEMakeColor(255, 0, 0) : clNone;
        Curve->Update();
    }

    QComboBox* const fPresets = new QComboBox;
    TListOption fChannel { &fValues, "ChannelComboBox", tr("Channel:"), ieccRGB,
        { tr("RGB"), tr("Red"), tr("Green"), tr("Blue") } };
    TCheckOption fGuidelines { &fValues, "GuidelinesCheckBox", tr("Guidelines"), true };
    TCheckOption fCursorSight { &fValues, "CursorSightCheckBox", tr("Cursor Sight"), true };
    TCheckOption fCircularPoints { &fValues, "CircularPointsCheckBox", tr("Circular Points"), false };
    TCheckOption fSmallPoints { &fValues, "SmallPointsCheckBox", tr("Small Filled Points"), false };
};

void Curves1Click(TEditorFrame& frame)
{
    auto& form = OwnedWindow<TFormCurves>(frame.Window());
    form.Curve->AssignSource(frame.View().BackgroundBitmap());
    const bool isChosen = WaitForAnswer(form);
    form.Curve->Clear();
    if (isChosen)
        frame.Edit(form.windowTitle(), [&form](TZidarUdProc& proc) {
            proc.ProcessWholeImage(form.windowTitle(), { ieopUnknown, iehpInStep }, ietProcessing,
                { ie24RGB, ie32RGB, ie48RGB }, [&form](TIEBitmap& bitmap) { form.Curve->ApplyCurve(bitmap); });
        });
}

} // namespace

void AddCurvesCommand(TEditorFrame& frame)
{
    frame.Commands().Add(
        { "Curves1", QObject::tr("Curves"), "adjustcurves", {}, [&frame] { Curves1Click(frame); }, frame.HasDocument });
}
