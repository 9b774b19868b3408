// The controls of each action.
#include "editor/batch/BatchActions.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QLabel>
#include <QSlider>
#include <QSpinBox>

namespace {

QSpinBox* MakeSpin(TNumberOption& option, int step)
{
    QSpinBox* spin = MakeControl(option);
    spin->setSingleStep(step);
    return spin;
}

QWidget* Column(std::initializer_list<QWidget*> parts)
{
    auto* panel = new QWidget;
    auto* column = new QVBoxLayout(panel);
    column->setContentsMargins({});
    for (QWidget* part : parts)
        column->addWidget(part);
    column->addStretch();
    return panel;
}

} // namespace

QWidget* TBatchActions::MakePanel(TBatchAction action)
{
    switch (action) {
    case baResize:
        return MakeDimensionsPanel();
    case baBrightnessContrast:
        return MakeBrightnessPanel();
    case baGamma:
        return MakeGammaPanel();
    case baBlurSharpen:
        return MakeBlurPanel();
    case baHSL:
        return Column({ &(new TOptionBox(tr("HSL")))->Add(fHue, fSaturation, fLuminosity) });
    case baColors:
        return Column({ &(new TOptionBox(Names()[baColors]))->Add(fColors) });
    case baLossless:
        return MakeLosslessPanel();
    case baMetadata:
        return Column({ MakeRadioGroup(fMetadata, 2) });
    default:
        auto* none = new QLabel(tr("This action has no options."));
        none->setAlignment(Qt::AlignCenter);
        return none;
    }
}

void TBatchActions::ResetUnits()
{
    fWidthUnit = suPixels;
    fHeightUnit = suPixels;
    fFilter = rfBicubic;
}

void TBatchActions::SetClosesAlways(bool always)
{
    CloseAfterTransform = CloseAfterTransform || always;
    fCloseBox->setEnabled(!always);
}

QWidget* TBatchActions::MakeDimensionsPanel()
{
    auto* box = new TOptionBox(tr("Dimensions"));
    const auto addSide = [&](TNumberOption& value, TListOption& unit, TCheckOption& driver, TCheckOption& other) {
        QWidget *spin = MakeSpin(value, 2), *units = MakeControl(unit), *check = MakeControl(driver);
        box->AddLine(value.Caption, { spin, units, check });
        driver.Watch(box, [&] { other = other && !driver; });
        Watch(box, [=, this, &driver] {
            const bool follows = fAspectRatio && (&driver == &fByWidth) == fByHeight;
            spin->setEnabled(!follows);
            units->setEnabled(!follows);
            check->setEnabled(fAspectRatio);
        });
    };
    addSide(fWidth, fWidthUnit, fByWidth, fByHeight);
    addSide(fHeight, fHeightUnit, fByHeight, fByWidth);
    Watch(box, [this] { // with the ratio kept, exactly one side decides
        fByHeight = fByHeight && fAspectRatio;
        fByWidth = fAspectRatio && (fByWidth || !fByHeight);
    });
    return Column({ &box->Add(fAspectRatio, fFilter) });
}

QWidget* TBatchActions::MakeBrightnessPanel()
{
    auto* amount = new TOptionBox({});
    amount->AddLine(fAmount.Caption, { MakeSpin(fAmount, 10) });
    return Column({ MakeRadioGroup(fBrightness, 3), MakeRadioGroup(fContrast, 3), amount });
}

QWidget* TBatchActions::MakeGammaPanel()
{
    auto* box = new TOptionBox(tr("Gamma Correction"));
    QWidget* slider = MakeControl(fGammaTenths);
    auto* value = slider->findChild<QLabel*>();
    value->setObjectName("GammaValue");
    fGammaTenths.Watch(value, [this, value] { value->setNum(fGammaTenths / 10.0); });
    box->AddLine(fGammaTenths.Caption, { slider });
    box->AddLine(tr("Channels"), { MakeControl(fRed), MakeControl(fGreen), MakeControl(fBlue) });
    Watch(box, [this] {
        if (!fRed && !fGreen && !fBlue)
            for (TCheckOption* channel : { &fRed, &fGreen, &fBlue })
                *channel = true;
    });
    return Column({ box });
}

QWidget* TBatchActions::MakeBlurPanel()
{
    QWidget* blur = &(new TOptionBox({}))->Add(fBlur);
    QWidget* sharpen = &(new TOptionBox({}))->Add(fAmplitude, fWindowSize);
    fSharpens.Watch(blur, [=, this] {
        blur->setEnabled(!fSharpens);
        sharpen->setEnabled(fSharpens);
    });
    return Column({ MakeRadioGroup(fSharpens, 2), blur, sharpen });
}

QWidget* TBatchActions::MakeLosslessPanel()
{
    auto* panel = new QWidget;
    auto* row = new QHBoxLayout(panel);
    auto* right = new QVBoxLayout;
    row->setContentsMargins({});
    fCloseBox = MakeControl(CloseAfterTransform);
    Lossless.MakeControls(*row, *right, fCloseBox);
    right->addStretch();
    row->addLayout(right);
    return panel;
}
