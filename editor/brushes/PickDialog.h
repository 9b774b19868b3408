// The small window that shows the colour which is to become transparent.
#pragma once

#include "imaging/bitmap/Pixels.h"

#include <QDialog>

class QLabel;
class TColorButton;

class TPickDialog : public QDialog
{
    Q_OBJECT
public:
    explicit TPickDialog(QWidget& frame);

    TColor Color() const;
    void SetColor(TColor color);

Q_SIGNALS:
    void SetButtonClick();

private:
    void ShowValue();

    TColorButton* PickColor;
    QLabel* ValueLabel;
};
