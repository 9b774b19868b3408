#include "carrowby/custom/ShowSettingsBox.h"

#include "controls/commands/StatusPanel.h"
#include "controls/widgets/ColorButton.h"
#include "imaging/processing/transitions/TransitionEffects.h"
#include "platform/ColorText.h"

#include <QComboBox>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QSpinBox>

namespace {

QSpinBox* MakeNumberBox(const char* name, int lowest, int highest, const QString& hint = {})
{
    auto* box = new QSpinBox;
    box->setObjectName(name);
    box->setRange(lowest, highest);
    box->setToolTip(hint);
    return box;
}

TColorButton* MakeColorButton(const char* name, const QString& title)
{
    auto* button = new TColorButton(title);
    button->setObjectName(name);
    return button;
}

// The label's key leads to the first of the two.
void AddLine(QFormLayout& form, const QString& caption, QWidget* control, QWidget* beside = nullptr)
{
    auto* label = new QLabel(caption);
    label->setBuddy(control);
    auto* line = new QHBoxLayout;
    line->addWidget(control);
    if (beside)
        line->addWidget(beside, beside->sizePolicy().horizontalPolicy() == QSizePolicy::Ignored ? 1 : 0);
    line->addStretch();
    form.addRow(label, line);
}

} // namespace

TShowSettingsBox::TShowSettingsBox()
    : QGroupBox(tr("Settings of the Selected Image"))
    , fStyleEditor(MakeNumberBox("StyleEditor", 0, TransitionStyleCount))
    , fStepEditor(MakeNumberBox("StepEditor", 1, 200, tr("Amount of Change in Progress in Automatic Transition")))
    , fDelayEditor(MakeNumberBox(
          "DelayEditor", 1, 200, tr("Amount of Delay in Milliseconds Before Showing the Next Image of the Transition")))
    , fShowPauseEditor(MakeNumberBox("ShowPauseEditor", 1, 600, tr("Time Between Image Transition")))
    , fFrameWidthEditor(MakeNumberBox("FrameWidthEditor", 0, 10, tr("Choose Frame Width")))
    , fTimeButtonEditor(new QComboBox)
    , fBackgroundColorEditor(MakeColorButton("BackgroundColorEditor", tr("Choose Background Color")))
    , fFrameColorEditor(MakeColorButton("FrameColorEditor", tr("Choose Frame Color")))
{
    fTimeButtonEditor->setObjectName("TimeButtonEditor");
    fTimeButtonEditor->addItems(PauseUnits);
    MakeLayout();
    SetSettings({ .BackgroundColor = clDefault, .FrameColor = clDefault });
}

void TShowSettingsBox::MakeLayout()
{
    auto* styleName = new TStatusPanel;
    styleName->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    connect(fStyleEditor, &QSpinBox::valueChanged, styleName,
        [styleName](int style) { styleName->SetText(style > 0 ? TransitionEffects[style - 1].Name : ""); });

    auto *timing = new QFormLayout, *look = new QFormLayout;
    AddLine(*timing, tr("&Style:"), fStyleEditor, styleName);
    AddLine(*timing, tr("S&tep:"), fStepEditor);
    AddLine(*timing, tr("Dela&y:"), fDelayEditor);
    AddLine(*timing, tr("Show the Next Image After:"), fShowPauseEditor, fTimeButtonEditor);
    AddLine(*look, tr("Background Color:"), fBackgroundColorEditor);
    AddLine(*look, tr("Frame Width:"), fFrameWidthEditor);
    AddLine(*look, tr("Frame Color:"), fFrameColorEditor);
    auto* columns = new QHBoxLayout(this);
    columns->addLayout(timing, 1);
    columns->addLayout(look);
    for (const auto* number : findChildren<QSpinBox*>())
        connect(number->findChild<QLineEdit*>(), &QLineEdit::returnPressed, this, &TShowSettingsBox::Entered);
}

TShowSettings TShowSettingsBox::Settings() const
{
    return { fStyleEditor->value(), fStepEditor->value(), fDelayEditor->value(), fShowPauseEditor->value(),
        fTimeButtonEditor->currentText(), fBackgroundColorEditor->SelectedColor(), fFrameWidthEditor->value(),
        fFrameColorEditor->SelectedColor() };
}

void TShowSettingsBox::SetSettings(const TShowSettings& settings)
{
    fStyleEditor->setValue(settings.Style);
    fStepEditor->setValue(settings.Step);
    fDelayEditor->setValue(settings.Delay);
    fShowPauseEditor->setValue(settings.Pause);
    fTimeButtonEditor->setCurrentText(settings.Unit);
    fBackgroundColorEditor->SetSelectedColor(settings.BackgroundColor);
    fFrameWidthEditor->setValue(settings.FrameWidth);
    fFrameColorEditor->SetSelectedColor(settings.FrameColor);
}
