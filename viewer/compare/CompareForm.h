// Two pictures side by side, and how far they differ.
#pragma once

#include "controls/commands/Commands.h"
#include "viewer/compare/CompareSide.h"

#include <QDialog>

#include <array>

class QLabel;
class QSlider;

class TCompareForm1 : public QDialog
{
    Q_OBJECT
public:
    explicit TCompareForm1(QWidget* owner);

    void Open(const QString& fileA, const QString& fileB, bool maximized = false); // blocks the other windows
    void done(int result) override;

    TCommands& Commands() { return fCommands; }

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    void MakeCommands();
    void MakeZoomSlider();
    void MakeHistogramMenu();
    QLayout* MakeResults();

    QStringList ShowPictures(const std::array<TCompareSide::TPicture, 2>& pictures); // answers what went wrong
    void FollowFiles();
    void ReadAgain();
    void Compare();
    void MatchFiles(const std::function<void(const QString& match)>& show);
    void ShowSides(bool a, bool b);
    void ViewHistogramsClick();
    void Rotate(int degrees);
    void Turn(int degrees);

    TCommands fCommands;
    std::array<TCompareSide*, 2> fSides;
    QSlider* fZoomSlider = nullptr;
    std::vector<QLabel*> fResults;
    bool fHistograms = false;
    int fTurned = 0; // degrees
    TBackgroundWork fReading, fMatching; // the newest wins
};

TCompareForm1& GetCompareForm(QWidget& owner);
