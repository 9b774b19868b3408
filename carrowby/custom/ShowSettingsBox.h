// The controls for the settings of one entry of a custom show.
#pragma once

#include "carrowby/list/CustomShowLine.h"

#include <QGroupBox>

class QComboBox;
class QSpinBox;
class TColorButton;

class TShowSettingsBox : public QGroupBox
{
    Q_OBJECT
public:
    TShowSettingsBox();

    TShowSettings Settings() const;
    void SetSettings(const TShowSettings& settings);

Q_SIGNALS:
    void Entered(); // Enter in one of the number boxes

private:
    void MakeLayout();

    QSpinBox *fStyleEditor, *fStepEditor, *fDelayEditor, *fShowPauseEditor, *fFrameWidthEditor;
    QComboBox* fTimeButtonEditor;
    TColorButton *fBackgroundColorEditor, *fFrameColorEditor;
};
