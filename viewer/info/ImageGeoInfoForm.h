// Turns a place in decimal degrees into the texts of the GPS fields.
#pragma once

#include <QDialog>

#include <array>

class QLabel;
class QLineEdit;

class TImageGeoInfoForm : public QDialog
{
    Q_OBJECT
public:
    explicit TImageGeoInfoForm(QWidget* parent);

    // Shows it with the place of the last time. In the order of PositionLabels; empty when the user cancels.
    static QStringList Pickup(QWidget& window);

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    QLayout* MakeInputs();
    QLayout* MakeResults();
    void SplitPosition();
    bool ConvertPosition();

    std::array<QLineEdit*, 2> fEdits;
    std::array<QLabel*, 8> fResults; // reference, degrees, minutes and seconds of each
    QPushButton* fOkButton;
};

// Reference, degrees, minutes and seconds. `letters` are those of the positive and the negative side.
QStringList CoordinateTexts(double degrees, const char* letters);

// The address of a map that shows the place. Empty unless the texts are a whole position.
QString MapAddressOf(QStringList position);
