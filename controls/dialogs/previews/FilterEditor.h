// The nine numbers and the divisor of a user filter, with the presets and with its file.
#pragma once

#include "imaging/processing/filters/GraphFilter.h"

#include <QWidget>

class QComboBox;
class QSpinBox;

class TFilterEditor : public QWidget
{
    Q_OBJECT
public:
    explicit TFilterEditor(QString& folder, QWidget* parent = nullptr); // of the files; it follows the user

    TGraphFilter Filter() const;
    void SetFilter(const TGraphFilter& filter); // tells nobody

Q_SIGNALS:
    void FilterChange(const TGraphFilter& filter);

private:
    QSpinBox* MakeNumber();
    void Choose(const TGraphFilter& filter);
    QString AskForFile(bool saving);
    void LoadButtonClick();
    void SaveButtonClick();

    QString& fFolder;
    std::array<QSpinBox*, 9> fValues;
    QSpinBox* fDivisor;
    QComboBox* fPresets;
};
