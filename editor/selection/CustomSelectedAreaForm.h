// Asks for a rectangle to select: one of the usual sizes, or one in numbers.
#pragma once

#include <QButtonGroup>
#include <QDialog>

#include <array>
#include <optional>

class QGroupBox;
class QLabel;
class QLineEdit;

class TCustomSelectedAreaForm1 : public QDialog
{
    Q_OBJECT
public:
    explicit TCustomSelectedAreaForm1(QWidget* parent);

    std::optional<QRect> Ask(QSize image, int imageDpi); // none: cancelled

protected:
    bool eventFilter(QObject* edit, QEvent* event) override;

private:
    QGroupBox* MakePredefinedSizes();
    QGroupBox* MakePositionAndSize();
    void ClearPredefined();
    std::optional<QRect> Area() const; // none while something is missing
    void ShowArea();

    QSize fImageSize;
    int fImageDpi = 0;
    QButtonGroup fPredefined, fUnit, fBasedOn;
    std::array<QLineEdit*, 4> fEdits {}; // left, top, right, bottom
    QGroupBox* fBasedOnBox = nullptr;
    QLabel* fOutcome = nullptr;
    QPushButton* fOk = nullptr;
};
