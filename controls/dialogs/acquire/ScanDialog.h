// A scanner's feed, mode, resolution and area, with a quick scan of its bed to mark the area in.
#pragma once

#include "imaging/io/acquire/Acquire.h"
#include "platform/BackgroundWork.h"

#include <QDialog>

class QComboBox;
class QDoubleSpinBox;
class QGroupBox;
class QLabel;
class TZidarUdView;

class TScanDialog : public QDialog
{
public:
    static constexpr int OtherSource = 2; // beside Accepted and Rejected

    TScanDialog(QWidget* window, const TIEAcquireParams& params, bool onePage);

    const TIEAcquireParams& Params() const { return fParams; }

private:
    QGroupBox* MakeSettings();
    QGroupBox* MakeArea();
    QWidget* MakeBed();
    QLayout* MakeButtons();

    void AskDevice(); // what it makes of the settings, and offers with them
    void ShowState(const TIEScannerState& state);
    void SetReady(bool ready, const QString& text);
    void SetArea(const QRectF& area, const QObject* from = nullptr);
    void AreaMarked();
    void Preview();
    void ShowOutcome();

    TIEAcquireParams fParams;
    const bool fOnePage;
    TIEScannerState fState;
    QComboBox *fFeed, *fMode, *fDepth, *fResolution, *fPaper;
    std::array<QDoubleSpinBox*, 4> fEdges {}; // left, top, width, height
    QGroupBox *fSettings, *fArea;
    TZidarUdView* fBed;
    QString fBedText; // in its middle
    QLabel* fOutcome;
    QPushButton *fPreview, *fScan;
    TBackgroundWork fWork;
};
