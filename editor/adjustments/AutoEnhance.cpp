#include "editor/adjustments/AutoEnhance.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/widgets/DecimalBox.h"
#include "editor/dialogs/EditorDialog.h"
#include "editor/document/Frame.h"
#include "suite/application/OwnedWindow.h"

#include <QMainWindow>
#include <QPushButton>
#include <QTabWidget>

namespace {

QDoubleSpinBox* MakeFraction(const char* name, double value, double least)
{
    auto* field = new TDecimalBox;
    field->setObjectName(name);
    field->setDecimals(3);
    field->setRange(least, 99);
    field->setSingleStep(0.05);
    field->setValue(value);
    return field;
}

class TAutoEnhanceForm : public TEditorDialog
{
public:
    explicit TAutoEnhanceForm(QWidget* window)
        : TEditorDialog(window, tr("Auto Image Enhance"))
    {
        fPages->setObjectName("PageControl1");
        fPages->setToolTip(tr("Preview Automatic Image Enhancement"));
        AddPage().Add(fSubsampledSize, fSlope, fCut, fNeighbour);
        TOptionBox& second = AddPage().Add(fScaleCount, fScaleCurve);
        second.AddLine(tr("Variance (0.000...)"), { fVariance });
        second.Add(fScaleHigh, fOnlyLuminance);
        TOptionBox& third = AddPage();
        third.AddLine(tr("Gamma (0.1..inf)"), { fGamma });
        third.Add(fSaturation);
        fPages->setUsesScrollButtons(false);
        fPages->setCurrentIndex(1);
        auto* row = new QHBoxLayout;
        row->addWidget(fPreview, 1);
        row->addWidget(fPages);
        fColumn.addLayout(row);
        AddButtons();
    }

    bool Execute(const TIEBitmap& picture)
    {
        fUnchanged = ReducedTo(picture, fPreview->size().expandedTo(fPreview->minimumSize()) * devicePixelRatioF());
        fPreview->ShowPicture(fUnchanged);
        return WaitForAnswer(*this);
    }
    QString Caption() const { return tr("Auto Image Enhance %1").arg(fPages->currentIndex() + 1); }
    // With the values of this moment.
    std::function<void(TZidarUdProc&)> Enhancement() const
    {
        if (fPages->currentIndex() == 0)
            return [size = int(fSubsampledSize), slope = int(fSlope), cut = int(fCut), neighbour = int(fNeighbour)](
                       TZidarUdProc& proc) { proc.AutoEnhance1(size, slope, cut, neighbour); };
        if (fPages->currentIndex() == 1)
            return [count = int(fScaleCount), curve = int(fScaleCurve), variance = fVariance->value(),
                       high = int(fScaleHigh), luminance = bool(fOnlyLuminance)](
                       TZidarUdProc& proc) { proc.AutoEnhance2(count, curve, variance, high, luminance); };
        return [gamma = fGamma->value(), saturation = int(fSaturation)](
                   TZidarUdProc& proc) { proc.AutoEnhance3(gamma, saturation); };
    }

private:
    TOptionBox& AddPage()
    {
        const int number = fPages->count() + 1;
        auto* page = new QWidget;
        auto* column = new QVBoxLayout(page);
        TOptionBox& group = AddGroup(tr(" Automatic Image Enhancement %1 ").arg(number), column);
        const QByteArray name = "Preview" + QByteArray::number(number) + "Button";
        column->addWidget(MakeButton(name, tr("Preview"), [this] { PreviewButtonClick(); }), 0, Qt::AlignLeft);
        column->addStretch();
        fPages->addTab(page, tr("Enhancement %1").arg(number));
        return group;
    }
    void PreviewButtonClick() { fPreview->ShowEdited(fUnchanged, Enhancement()); }

    TNumberOption fSubsampledSize { &fValues, "SubsampledSizeEdit", tr("Subsampled Size (4...inf)"), 60, { 4, 999 } };
    TNumberOption fSlope { &fValues, "SlopeEdit", tr("Slope (0..90 degrees)"), 20, { 0, 90 } };
    TNumberOption fCut { &fValues, "CutEdit", tr("Cut (0..100)"), 25, { 0, 100 } };
    TNumberOption fNeighbour { &fValues, "NeighbourEdit", tr("Neightbour (1..inf)"), 2, { 1, 999 } };
    TNumberOption fScaleCount { &fValues, "ScaleCountEdit", tr("Scale Count (1..inf)"), 3, { 1, 99 } };
    TNumberOption fScaleCurve { &fValues, "ScaleCurveEdit", tr("Scale Curve (0..2)"), 2, { 0, 2 } };
    TNumberOption fScaleHigh { &fValues, "ScaleHighEdit", tr("Scale High (4..250)"), 200, { 4, 250 } };
    TCheckOption fOnlyLuminance { &fValues, "OnlyLuminanceCheckBox", tr("Only Luminance"), true };
    TNumberOption fSaturation { &fValues, "SaturationEdit", tr("Saturation (100 keeps it)"), 80, { -100, 400 } };
    QDoubleSpinBox* const fVariance = MakeFraction("VarianceEdit", 1.8, 0);
    QDoubleSpinBox* const fGamma = MakeFraction("GammaEdit", 0.35, 0.1);
    QTabWidget* const fPages = new QTabWidget;
    TPreview* const fPreview = new TPreview({ 380, 360 });
    TIEBitmap fUnchanged;
};

void AutoEnhance1Click(TEditorFrame& frame)
{
    auto& form = OwnedWindow<TAutoEnhanceForm>(frame.Window());
    frame.Document().EndEditing();
    if (!form.Execute(frame.Document().Flattened()))
        return;
    frame.EditAtOnce(form.Caption(), [&](TZidarUdProc& proc) {
        frame.View().LayersMergeAll();
        form.Enhancement()(proc);
    });
}

} // namespace

void AddAutoEnhanceCommand(TEditorFrame& frame)
{
    frame.Commands().Add({ "AutoEnhance1", QObject::tr("Auto Image Enhance"), "", { Qt::CTRL | Qt::SHIFT | Qt::Key_H },
        [&frame] { AutoEnhance1Click(frame); }, frame.HasDocument });
}
