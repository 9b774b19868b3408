// The full view: one picture as large as the screen, with a step to the next one.
//
//     TBigPicture& full = GetBigPicture();
//     full.Options = ...; // any time; ApplyOptions() tells the view
//     full.Open(list); // with the picture that is selected in it
#pragma once

#include "suite/picture/ZoomCommands.h"
#include "viewer/fullview/FullViewList.h"

#include <QMainWindow>

class QLabel;
class QSlider;

class TBigPicture : public QMainWindow
{
    Q_OBJECT
public:
    explicit TBigPicture(QWidget* parent = nullptr);
    ~TBigPicture() override;

    TPictureOptions Options;
    void ApplyOptions();

    // Loads the selected picture and shows the window, which blocks the others until it is closed. `list` has to live
    // as long. False, and nothing happens, when no picture is selected.
    bool Open(TFullViewList& list);
    bool IsOpen() const { return fList != nullptr; }
    // A picture that will probably be opened can be decoded ahead with this.
    TPictureWish WishFor(const QString& path) const;

    TZidarUdView& Image1() { return *fImage1; }
    TZoomCommands& Zoom() { return *fZoom; }

    // ---- Commands. While the window isn't shown, those of the mode say how it will open.
    void ShrinkToFit2Click() { SetOriginalSize(false); }
    void OriginalSize2Click() { SetOriginalSize(true); }
    void FullScreenView1Click();
    void Unhide1Click(); // bars and frame come back, the zoom stays
    bool IsOriginalSize() const { return fOriginalSize; }
    bool IsFullScreenView() const { return fFullScreenView; }

    void BackToMainExecute() { close(); }
    void PreviousImageExecute() { Step(-1); }
    void NextImageExecute() { Step(1); }
    void RotateCW1Click();
    void RotateCCW1Click();
    void RotatebyEXIFOrientation1Click();

Q_SIGNALS:
    void Closed(); // after the list has its selection back

protected:
    void closeEvent(QCloseEvent* event) override;
    void changeEvent(QEvent* event) override;

private:
    void MakeCommands();
    void MakeToolBar();
    void MakePopupMenu();
    void MakeStatusBar();
    QAction* AddCommand(
        const QString& text, const char* icon, const QList<QKeySequence>& keys, void (TBigPicture::*run)());

    void SetOriginalSize(bool originalSize);
    void ShowMode();
    void ApplyWindowMode(); // to the picture
    void PlaceWindow();
    void GoToMonitor(int monitor);
    void UpdateMonitors();
    void ImageMenuEnabled();

    void Step(int direction);
    void ShowItem(int index, int direction);
    void DecodeNeighbours(int index, int direction);
    void Turn(const std::function<void()>& turn);

    void Image1MouseDown(QMouseEvent* event);
    void Image1MouseMove(const QMouseEvent& event);

    TZidarUdView* fImage1;
    QSlider* fGaugeBar2;
    TZoomCommands* fZoom;

    TFullViewList* fList = nullptr; // while the window is open
    int fToSelect = -1; // in the list, on return
    bool fOriginalSize = false; // else shrunk to fit
    bool fFullScreenView = false;

    QAction *fBackToMain, *fPreviousImage, *fNextImage;
    QAction *fRotateCW, *fRotateCCW, *fRotatebyEXIFOrientation;
    QAction *fFit, *fShrinkToFit, *fOriginalSizeMode, *fFullScreen, *fUnhide, *fChangeWindowMode;
    QMenu *fZoomMenu, *fModeMenu, *fGotoMenu, *fPopupMenu;
    QToolBar* fToolBar;
    QLabel *fPosition, *fZoomText, *fFileText;
};

TBigPicture& GetBigPicture(); // the one of the program, made on first use
