// The frames of a file as thumbnails, in a tool window.
#pragma once

#include "controls/framegrid/FrameGrid.h"
#include "controls/widgets/ToolWindow.h"
#include "platform/BackgroundWork.h"
#include "suite/metadata/PictureFile.h"

class QCheckBox;
class QPushButton;
class QSpinBox;
struct TPictureOptions;

class TMultipageviewForm1 : public TToolWindow
{
    Q_OBJECT
public:
    TMultipageviewForm1(QMainWindow& owner, const TPictureOptions& options); // of the view that shows the frames

    void Load(const QString& path); // and selects its first frame; of the file that it shows, the same one again
    QString Path() const { return fFile.Path(); }
    bool Shows(const QString& path) const; // as that file is now
    bool IsReading() const { return fReading.Running(); }
    TZidarUdMView& Frames() const { return *fGrid; }
    void Seek(int direction); // as if the user had chosen the neighbour

Q_SIGNALS:
    void FrameChosen();

private:
    QWidget* MakeDisplayGroup();
    QWidget* MakeOptionsGroup();
    QWidget* MakeFrameGroup();
    void ApplyColumns();
    void ShowFrames();

    const TPictureOptions& fOptions;
    TZidarUdMView* fGrid;
    QSpinBox *fColumns = nullptr, *fThumbWidth = nullptr, *fThumbHeight = nullptr;
    QCheckBox* fAuto = nullptr;
    QPushButton* fPlay = nullptr;
    TPictureFile fFile;
    int fChosen = 0; // the frame to select once they are read
    TBackgroundWork fReading;
};
