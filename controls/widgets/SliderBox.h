// A number with a slider beside it. A click on the slider goes straight there, a double click to the neutral value.
#pragma once

#include <QWidget>

class QDoubleSpinBox;

class TSliderBox : public QWidget
{
    Q_OBJECT
public:
    TSliderBox(int decimals, const QString& suffix, QWidget* parent = nullptr);

    void SetRange(double least, double most);
    // The slider is filled from here to its knob. With `fineNearIt` this is its middle, and steps grow toward the ends.
    void SetNeutral(double value, bool fineNearIt = false);
    void SetGradient(const QList<QColor>& colors); // in place of that: what the values do, from left to right
    double Value() const;
    void SetValue(double value); // one outside the range widens it
    QDoubleSpinBox& SpinBox() { return *fSpinBox; }

Q_SIGNALS:
    void ValueChange(double value); // from code too

private:
    class TSlider;

    int Steps(double value) const;

    TSlider* fSlider;
    QDoubleSpinBox* fSpinBox;
    double fStepsInOne;
};
