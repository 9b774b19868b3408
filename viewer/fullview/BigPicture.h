// The full view: one picture as large as the screen, with a step to the next one.
#pragma once

#include "controls/commands/SelectedFiles.h"
#include "controls/imageview/PictureLoader.h"
#include "viewer/frames/MultipageCommand.h"
#include "viewer/fullview/FullViewList.h"
#include "viewer/info/ImageInfoCommand.h"

#include <QMainWindow>
#include <QTimer>

class TPictureView;
class TStatusPanel;

class TBigPicture : public QMainWindow, public TSelectedFiles
{
    Q_OBJECT
public:
    explicit TBigPicture(QWidget* parent = nullptr);
    ~TBigPicture() override;

    // Loads the selected picture and shows the window, which blocks the others until it is closed. `list` has to live
    // as long. False, and nothing happens, when no picture is selected.
    bool Open(TFullViewList& list);
    bool IsOpen() const { return fList != nullptr; }
    // A picture that will probably be opened can be decoded ahead with this.
    TPictureWish WishFor(const QString& path) const;

    TPictureView& Picture() { return *fPicture; }
    TCommands& Commands() { return fCommands; }

    QStringList SelectedPaths() const override; // the one shown
    QList<TFile> SelectedFiles() const override;
    void FilesChanged(const QStringList& paths) override;

    // ---- Commands. While the window isn't shown, those of the mode say how it will open.
    void ShrinkToFit2Click() { SetOriginalSize(false); }
    void OriginalSize2Click() { SetOriginalSize(true); }
    void FullScreenView1Click();
    void Unhide1Click(); // bars and frame come back, the zoom stays
    bool CloseImageInfo() { return fImageInfo.Close(); }
    bool IsImageInfoEdited() const { return fImageInfo.IsEdited(); }

    std::function<bool(const QStringList& paths)> OnAddToFavorites; // answers whether it did

Q_SIGNALS:
    void Closed(); // after the list has its selection back

protected:
    bool event(QEvent* event) override;
    void closeEvent(QCloseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void MakeCommands();
    void MakeMenusAndBars();
    void ApplyModeOptions();

    void SetOriginalSize(bool originalSize);
    void ShowMode();
    void ApplyWindowMode(); // to the picture
    void PlaceWindow();
    void GoToMonitor(int monitor);

    void Step(int direction);
    void FollowList();
    void ShowItem(int index, int direction);
    void DecodeNeighbours(int index, int direction);
    void ShowFileStatus();
    bool InFavorites() const { return fList && fList->IsFavorites(); }
    void AddToFavorites1Click();

    void PictureMouseDown(QMouseEvent* event);
    void PictureMouseMove(const QMouseEvent& event);

    TCommands fCommands;
    TPictureView* fPicture;
    QToolBar* fBar;
    TStatusPanel *fPosition = nullptr, *fFileText = nullptr;
    TImageInfoCommand fImageInfo;
    TMultipageCommand fMultipage;

    TFullViewList* fList = nullptr; // while the window is open
    QString fAdded; // a mark for each time that the picture was added to the favorites
    QString fShown; // its path, which all commands act on
    QString fToSelect; // in the list, on return
    bool fOriginalSize = false; // else shrunk to fit
    bool fFullScreenView = false;
    QTimer fLookAhead; // the next picture will be seen where this one is
};

TBigPicture& GetBigPicture(); // the one of the program, made on first use
