#include "controls/dialogs/BrushDialog.h"

#include "controls/commands/InnerLoop.h"
#include "controls/imageview/ImageView.h"
#include "controls/imageview/tools/CloneTool.h"
#include "controls/imageview/tools/RetouchTool.h"
#include "controls/widgets/DialogButtons.h"
#include "controls/widgets/SliderBox.h"

#include <QCheckBox>
#include <QDialog>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QPainter>

namespace {

class TBrushDialog : public QDialog
{
public:
    TBrushDialog(TIEBrushTool& brush, QWidget* parent);

private:
    TSliderBox& AddNumber(const char* name, const QString& label, const QString& unit, int least, int most, int& value);
    void AddSwitch(const QString& text, bool& value);
    void AddOwnControls(TIEBrushTool& brush);
    void ShowTip();

    QFormLayout* fForm = new QFormLayout;
    QLabel* fPreview = new QLabel;
    TSliderBox *fSize = nullptr, *fSoftness = nullptr, *fStrength = nullptr;
};

TBrushDialog::TBrushDialog(TIEBrushTool& brush, QWidget* parent)
    : QDialog(parent)
{
    setWindowTitle(tr("Brush Properties"));
    fSize = &AddNumber("Size", tr("&Size:"), tr(" px"), 1, TIEBrushTip::MaxSize, brush.Tip.Size);
    fSoftness = &AddNumber("Softness", tr("S&oftness:"), tr(" %"), 0, 100, brush.Tip.Softness);
    fStrength = &AddNumber("Strength", tr("S&trength:"), tr(" %"), 1, 100, brush.Tip.Strength);
    for (TSliderBox* box : { fSize, fSoftness, fStrength })
        connect(box, &TSliderBox::ValueChange, this, &TBrushDialog::ShowTip);
    AddOwnControls(brush);
    ShowTip();

    auto* group = new QGroupBox(brush.Caption());
    auto* inGroup = new QHBoxLayout(group);
    inGroup->addLayout(fForm, 1);
    inGroup->addWidget(fPreview);
    auto* buttons = MakeDialogButtons(*this);
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(group);
    layout->addWidget(new QLabel(tr("While painting, [ and ] change the size; Shift+click draws a straight line.")));
    layout->addWidget(buttons);
}

TSliderBox& TBrushDialog::AddNumber(
    const char* name, const QString& label, const QString& unit, int least, int most, int& value)
{
    auto* box = new TSliderBox(0, unit);
    box->setObjectName(name);
    box->SetRange(least, most);
    box->SetNeutral(least);
    box->SetValue(value);
    fForm->addRow(label, box);
    connect(this, &QDialog::accepted, this, [box, &value] { value = qRound(box->Value()); });
    return *box;
}

void TBrushDialog::AddSwitch(const QString& text, bool& value)
{
    auto* box = new QCheckBox(text);
    box->setChecked(value);
    fForm->addRow(box);
    connect(this, &QDialog::accepted, this, [box, &value] { value = box->isChecked(); });
}

void TBrushDialog::AddOwnControls(TIEBrushTool& brush)
{
    if (auto* clone = dynamic_cast<TIECloneTool*>(&brush))
        AddSwitch(tr("The source &moves on from stroke to stroke"), clone->Aligned);
    auto* tool = dynamic_cast<TIERetouchTool*>(&brush);
    if (!tool)
        return;
    TIERetouch& retouch = tool->Retouch;
    if (retouch.Mode == iermBrightness)
        AddSwitch(tr("&Darken (or hold Ctrl)"), retouch.Reverse);
    else if (retouch.Mode == iermSaturation)
        AddSwitch(tr("&Desaturate (or hold Ctrl)"), retouch.Reverse);
    else if (retouch.Mode == iermMotionBlur)
        AddNumber("Angle", tr("&Angle:"), tr("°"), 0, 180, retouch.Angle);
}

void TBrushDialog::ShowTip()
{
    constexpr int Side = 96;
    QPixmap picture(QSize(Side, Side) * devicePixelRatioF());
    picture.setDevicePixelRatio(devicePixelRatioF());
    picture.fill(palette().color(QPalette::Base));
    QRadialGradient dot(Side / 2.0, Side / 2.0, std::min(fSize->Value(), Side - 8.0) / 2 + 0.5);
    QColor ink = palette().color(QPalette::Text);
    ink.setAlphaF(float(fStrength->Value() / 100));
    dot.setColorAt(0.97 * (1 - fSoftness->Value() / 100), ink);
    ink.setAlpha(0);
    dot.setColorAt(1, ink);
    QPainter(&picture).fillRect(0, 0, Side, Side, dot);
    fPreview->setPixmap(picture);
}

} // namespace

void ShowBrushPropertiesDialog(TZidarUdView& view)
{
    if (auto* brush = dynamic_cast<TIEBrushTool*>(view.MouseTool()))
        WaitForAnswer(TBrushDialog(*brush, view.window()));
}
